; Installs the program for all users, and writes its uninstaller.
;   /S           no windows
;   --updated    started by the program's own update: no welcome page, and removed shortcuts stay away
;   --force-run  opens the program afterwards without asking
!ifdef QUICK
  SetCompress off
!else
  SetCompressor /SOLID lzma
!endif
!include common.nsh
!include MUI2.nsh
!include Win\COM.nsh
!include Win\Propkey.nsh

!define PROGRAM "$INSTDIR\${NAME}.exe"
!define UNINSTALLER "Uninstall.exe"
!define UNINSTALL_KEY "Software\Microsoft\Windows\CurrentVersion\Uninstall\${APP_ID}"
; The program starts the installer first and quits then, which may take a while.
!define SECONDS_TO_QUIT 30

RequestExecutionLevel admin
InstallDir "$PROGRAMFILES64\${FOLDER_NAME}"
InstallDirRegKey HKLM "${UNINSTALL_KEY}" InstallLocation
BrandingText "${NAME} ${VERSION}"
AllowSkipFiles off

Var isUpdate
Var isRunForced

!define MUI_ICON "${ICON}"
!define MUI_UNICON "${ICON}"
!define MUI_PAGE_CUSTOMFUNCTION_PRE SkipInUpdate
!insertmacro MUI_PAGE_WELCOME
!insertmacro MUI_PAGE_INSTFILES
!define MUI_FINISHPAGE_RUN
!define MUI_FINISHPAGE_RUN_FUNCTION OpenProgram
!define MUI_PAGE_CUSTOMFUNCTION_PRE SkipWhenRunIsForced
!insertmacro MUI_PAGE_FINISH
!insertmacro MUI_UNPAGE_CONFIRM
!insertmacro MUI_UNPAGE_INSTFILES

; The system's language is taken, or else the first.
!insertmacro MUI_LANGUAGE English
!insertmacro MUI_LANGUAGE SimpChinese
!insertmacro MUI_LANGUAGE TradChinese
!insertmacro MUI_LANGUAGE Hindi
!insertmacro MUI_LANGUAGE Indonesian
!insertmacro MUI_LANGUAGE Russian
!insertmacro MUI_LANGUAGE Thai
!insertmacro MUI_LANGUAGE Malay
!insertmacro MUI_LANGUAGE Arabic

!macro ReadSwitch switch variable
  ${GetParameters} $0
  ClearErrors
  ${GetOptions} $0 "${switch}" $1
  ${IfNotThen} ${Errors} ${|} StrCpy ${variable} 1 ${|}
!macroend

; Windows lets nobody write to the file of a running program. Nothing is changed until that works.
!macro WaitForProgramToEnd
  StrCpy $1 0
  ${DoWhile} ${FileExists} "$INSTDIR\node.exe"
    ClearErrors
    FileOpen $0 "$INSTDIR\node.exe" a
    ${IfNot} ${Errors}
      FileClose $0
      ${ExitDo}
    ${EndIf}
    IntOp $1 $1 + 1
    ${If} $1 > ${SECONDS_TO_QUIT}
    ${AndIfNot} ${Cmd} `MessageBox MB_RETRYCANCEL|MB_ICONEXCLAMATION "$(^ErrorWriting)$INSTDIR$\n$\n${NAME} is still running." /SD IDCANCEL IDRETRY`
      Abort
    ${EndIf}
    Sleep 1000
  ${Loop}
!macroend

; The application id on a shortcut is what lets Windows show the program's notifications under its name.
!macro CreateLink path
  CreateShortcut "${path}" "${PROGRAM}"
  !insertmacro ComHlpr_CreateInProcInstance ${CLSID_ShellLink} ${IID_IPersistFile} r0 ""
  ${If} $0 P<> 0
    ${IPersistFile::Load} $0 '("${path}",2)'
    ${IUnknown::QueryInterface} $0 '("${IID_IPropertyStore}",.r1)'
    ${If} $1 P<> 0
      System::Call 'oleaut32::SysAllocString(w "${APP_ID}")p.r2'
      System::Call '*${SYSSTRUCT_PROPERTYKEY}(${PKEY_AppUserModel_ID})p.r3'
      System::Call '*${SYSSTRUCT_PROPVARIANT}(${VT_LPWSTR},,p r2)p.r4'
      ${IPropertyStore::SetValue} $1 '($3,$4)'
      ${IPropertyStore::Commit} $1 ""
      ${IPersistFile::Save} $0 '("${path}",1)'
      System::Free $3
      System::Free $4
      System::Call 'oleaut32::SysFreeString(p r2)'
      ${IUnknown::Release} $1 ""
    ${EndIf}
    ${IUnknown::Release} $0 ""
  ${EndIf}
!macroend

Function .onInit
  !insertmacro ReadSwitch --updated $isUpdate
  !insertmacro ReadSwitch --force-run $isRunForced
FunctionEnd

Function SkipInUpdate
  ${IfThen} $isUpdate == 1 ${|} Abort ${|}
FunctionEnd

Function SkipWhenRunIsForced
  ${IfThen} $isRunForced == 1 ${|} Abort ${|}
FunctionEnd

; Through Explorer, so that the program doesn't inherit the administrator's rights.
Function OpenProgram
  Exec '"$WINDIR\explorer.exe" "${PROGRAM}"'
FunctionEnd

Function .onInstSuccess
  ${IfThen} $isRunForced == 1 ${|} Call OpenProgram ${|}
FunctionEnd

Section
  SetShellVarContext all
  !insertmacro WaitForProgramToEnd
  ; The files in these folders have other names in every release.
  ${If} ${FileExists} "${PROGRAM}"
    RMDir /r "$INSTDIR\main"
    RMDir /r "$INSTDIR\pages"
    RMDir /r "$INSTDIR\node_modules"
  ${EndIf}
  SetOutPath $INSTDIR
  File /r "${FILES}/*"
  WriteUninstaller "$INSTDIR\${UNINSTALLER}"

  ${If} $isUpdate != 1
    !insertmacro CreateLink "$SMPROGRAMS\${NAME}.lnk"
    !insertmacro CreateLink "$DESKTOP\${NAME}.lnk"
  ${EndIf}

  WriteRegStr HKLM "${UNINSTALL_KEY}" DisplayName "${NAME}"
  WriteRegStr HKLM "${UNINSTALL_KEY}" DisplayVersion "${VERSION}"
  WriteRegStr HKLM "${UNINSTALL_KEY}" DisplayIcon "$INSTDIR\logo.ico"
  WriteRegStr HKLM "${UNINSTALL_KEY}" Publisher "${PUBLISHER}"
  WriteRegStr HKLM "${UNINSTALL_KEY}" InstallLocation "$INSTDIR"
  WriteRegStr HKLM "${UNINSTALL_KEY}" UninstallString '"$INSTDIR\${UNINSTALLER}"'
  WriteRegDWORD HKLM "${UNINSTALL_KEY}" NoModify 1
  WriteRegDWORD HKLM "${UNINSTALL_KEY}" NoRepair 1
SectionEnd

; The user's notes and settings stay.
Section Uninstall
  SetShellVarContext all
  !insertmacro WaitForProgramToEnd
  !include "${REMOVAL}"
  Delete "$INSTDIR\${UNINSTALLER}"
  RMDir $INSTDIR
  Delete "$SMPROGRAMS\${NAME}.lnk"
  Delete "$DESKTOP\${NAME}.lnk"
  DeleteRegKey HKLM "${UNINSTALL_KEY}"
SectionEnd
