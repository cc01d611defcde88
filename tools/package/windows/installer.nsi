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
!include TextFunc.nsh
!include Win\COM.nsh
!include Win\Propkey.nsh

!define PROGRAM "$INSTDIR\${NAME}.exe"
!define UNINSTALL_KEY "Software\Microsoft\Windows\CurrentVersion\Uninstall\${APP_ID}"
!define RUN_KEY "Software\Microsoft\Windows\CurrentVersion\Run"
; Where the new files wait until all are there.
!define NEW "$INSTDIR\new"

RequestExecutionLevel admin
InstallDir "$PROGRAMFILES64\${FOLDER_NAME}"
InstallDirRegKey HKLM "${UNINSTALL_KEY}" InstallLocation
BrandingText "${NAME} ${VERSION}"
AllowSkipFiles off

Var isUpdate
Var isRunForced
; The folder for the old files, until all the new ones are in their place.
Var old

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

LangString isRunning ${LANG_ENGLISH} "${NAME} is running. Close it and continue?"
LangString isRunning ${LANG_SIMPCHINESE} "${NAME} 正在运行。是否关闭它并继续？"
LangString isRunning ${LANG_TRADCHINESE} "${NAME} 正在執行。要關閉它並繼續嗎？"
LangString isRunning ${LANG_HINDI} "${NAME} चल रहा है। क्या इसे बंद करके जारी रखें?"
LangString isRunning ${LANG_INDONESIAN} "${NAME} sedang berjalan. Tutup dan lanjutkan?"
LangString isRunning ${LANG_RUSSIAN} "Программа ${NAME} запущена. Закрыть её и продолжить?"
LangString isRunning ${LANG_THAI} "${NAME} กำลังทำงานอยู่ ต้องการปิดแล้วดำเนินการต่อหรือไม่"
LangString isRunning ${LANG_MALAY} "${NAME} sedang berjalan. Tutup dan teruskan?"
LangString isRunning ${LANG_ARABIC} "${NAME} قيد التشغيل. هل تريد إغلاقه والمتابعة؟"

!include running-programs.nsh
!insertmacro RunningPrograms ""
!insertmacro RunningPrograms "un."

!macro ReadSwitch switch variable
  ${GetParameters} $0
  ClearErrors
  ${GetOptions} $0 "${switch}" $1
  ${IfNotThen} ${Errors} ${|} StrCpy ${variable} 1 ${|}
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

; The old program is whole again by now.
Function .onInstFailed
  SetOutPath $TEMP
  RMDir /r "${NEW}"
  RMDir $INSTDIR
  ${IfThen} $isRunForced == 1 ${|} Call OpenProgram ${|}
FunctionEnd

; ENTRIES holds a line for each file and folder of this release, which inserts the macro that EACH names.
!macro Replace name
  StrCpy $0 "$INSTDIR\${name}"
  ${If} ${FileExists} "$INSTDIR\${name}"
    Rename "$INSTDIR\${name}" "$old\${name}"
    IfErrors inUse
  ${EndIf}
  Rename "${NEW}\${name}" "$INSTDIR\${name}"
  IfErrors inUse
!macroend
; What this release is the first to bring has nothing old to put in its place.
!macro PutBack name
  ${IfNotThen} ${FileExists} "${NEW}\${name}" ${|} Rename "$INSTDIR\${name}" "${NEW}\${name}" ${|}
  ${IfThen} ${FileExists} "$old\${name}" ${|} Rename "$old\${name}" "$INSTDIR\${name}" ${|}
!macroend
; $1 is a name of the old release; $2 is left empty when this release has it too.
!macro Keep name
  ${IfThen} $1 == "${name}" ${|} StrCpy $2 "" ${|}
!macroend
!macro Remove name
  RMDir /r /REBOOTOK "$INSTDIR\${name}"
  Delete /REBOOTOK "$INSTDIR\${name}"
!macroend

; Ends the installation when the disk has no room. The failing extraction itself would only name a file.
!macro CheckSpace
  SectionGetSize ${PROGRAM_FILES} $0
  IntOp $0 $0 / 1024
  ${DriveSpace} $OUTDIR "/D=F /S=M" $1
  ${If} $1 <= $0
    MessageBox MB_OK|MB_ICONSTOP "$(^SpaceRequired)$0 MB$\n$(^SpaceAvailable)$1 MB" /SD IDOK
    Abort
  ${EndIf}
!macroend

; What the old release has brought and this one doesn't.
Function RemoveFormerFiles
  FileOpen $0 "$old\resources\entries.txt" r
  ${IfThen} $0 == "" ${|} Return ${|}
  ${Do}
    ClearErrors
    FileReadUTF16LE $0 $1
    ${IfThen} ${Errors} ${|} ${ExitDo} ${|}
    ${TrimNewLines} $1 $1
    StrCpy $2 $1
    !define EACH Keep
    !include "${ENTRIES}"
    !undef EACH
    ${If} $2 != ""
      !insertmacro Remove $2
    ${EndIf}
  ${Loop}
  FileClose $0
FunctionEnd

Section "" PROGRAM_FILES
  SetShellVarContext all
  ; What takes long and may fail, on a full disk for instance, happens while the old program is still in its place.
  RMDir /r "${NEW}"
  SetOutPath "${NEW}"
  !insertmacro CheckSpace
  File /r "${FILES}/*"
  WriteUninstaller "${NEW}\${UNINSTALLER}"
  ; Links made later on start the program in this folder.
  SetOutPath $INSTDIR

  StrCpy $1 0
  ${IfThen} $isUpdate == 1 ${|} StrCpy $1 ${SECONDS_TO_QUIT} ${|}
  Call LetProgramEnd
replace:
  !insertmacro Services Stop
  Call EndPrograms
  ; A name that is free, since an earlier update may have left something that was still in use.
  GetTempFileName $old $INSTDIR
  Delete $old
  CreateDirectory $old
  ClearErrors
  !define EACH Replace
  !include "${ENTRIES}"
  !undef EACH
  Goto replaced
inUse:
  !define EACH PutBack
  !include "${ENTRIES}"
  !undef EACH
  RMDir $old
  ; The text names the file in $0.
  ${IfThen} ${Cmd} `MessageBox MB_RETRYCANCEL|MB_ICONEXCLAMATION $(^FileError_NoIgnore) /SD IDCANCEL IDRETRY` ${|} Goto replace ${|}
  !insertmacro Services Start
  Abort
replaced:
  Call RemoveFormerFiles
  !insertmacro Services Start
  RMDir /r /REBOOTOK $old
  ; Nobody needs to restart the computer for that.
  SetRebootFlag false
  RMDir /r "${NEW}"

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

; What the program registers for each user who starts it: its links' scheme, and programs that start at the login.
!macro ForgetUsers
  StrCpy $0 0
  ${Do}
    EnumRegKey $1 HKU "" $0
    ${IfThen} $1 == "" ${|} ${ExitDo} ${|}
    IntOp $0 $0 + 1
    ReadRegStr $2 HKU "$1\Software\Classes\myapp\shell\open\command" ""
    ${IfThen} $2 == '"${PROGRAM}"' ${|} DeleteRegKey HKU "$1\Software\Classes\myapp" ${|}
    StrCpy $3 0
    ${Do}
      EnumRegValue $4 HKU "$1\${RUN_KEY}" $3
      ${IfThen} $4 == "" ${|} ${ExitDo} ${|}
      IntOp $3 $3 + 1
      ReadRegStr $5 HKU "$1\${RUN_KEY}" $4
      StrLen $6 '"$INSTDIR\'
      StrCpy $5 $5 $6
      ${If} $5 == '"$INSTDIR\'
        DeleteRegValue HKU "$1\${RUN_KEY}" $4
        ; The next value has taken its place.
        IntOp $3 $3 - 1
      ${EndIf}
    ${Loop}
  ${Loop}
!macroend

; The user's notes and settings stay.
Section Uninstall
  SetShellVarContext all
  StrCpy $1 0
  Call un.LetProgramEnd
  !insertmacro Services Remove
  Call un.EndPrograms
  ; By name, so that this can never empty a folder that isn't the program's.
  !define EACH Remove
  !include "${ENTRIES}"
  !undef EACH
  RMDir /r "${NEW}"
  RMDir /REBOOTOK $INSTDIR
  Delete "$SMPROGRAMS\${NAME}.lnk"
  Delete "$DESKTOP\${NAME}.lnk"
  !insertmacro ForgetUsers
  DeleteRegKey HKLM "${UNINSTALL_KEY}"
SectionEnd
