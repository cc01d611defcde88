; elevate.exe PROGRAM [SWITCH ...]: starts a program with an administrator's rights. Windows asks the user first.
!include common.nsh
RequestExecutionLevel user
SilentInstall silent

Section
  ${GetParameters} $0
  ; The program's path ends at its closing quote, or at the first space when it has no quotes.
  StrCpy $1 " "
  StrCpy $2 $0 1
  ${If} $2 == '"'
    StrCpy $1 '"'
    StrCpy $0 $0 "" 1
  ${EndIf}
  StrCpy $3 0
  ${Do}
    StrCpy $2 $0 1 $3
    ${IfThen} $2 == $1 ${|} ${ExitDo} ${|}
    ${IfThen} $2 == "" ${|} ${ExitDo} ${|}
    IntOp $3 $3 + 1
  ${Loop}
  StrCpy $4 $0 $3
  IntOp $3 $3 + 1
  StrCpy $5 $0 "" $3

  ; The installer must not keep this folder in use.
  SetOutPath $TEMP
  ClearErrors
  ExecShell runas $4 $5
  ${IfThen} ${Errors} ${|} SetErrorLevel 1 ${|}
SectionEnd
