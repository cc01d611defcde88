; commands.exe COMMAND [/ COMMAND ...]: runs commands in turn, without windows, until one fails. Returns that one's exit
; code, plus COMMAND_DONE for each command before it. One that begins with "-" may fail.
!include common.nsh
!include WordFunc.nsh
RequestExecutionLevel user
SilentInstall silent

!define COMMAND_DONE 65536

Section
  ${GetParameters} $0
  StrCpy $1 0
  ${Do}
    IntOp $2 $1 + 1
    ClearErrors
    ${WordFind} "$0 / " " / " "E+$2" $2
    ${IfThen} ${Errors} ${|} ${ExitDo} ${|}
    StrCpy $4 $2 1
    ${IfThen} $4 == "-" ${|} StrCpy $2 $2 "" 1 ${|}
    nsExec::Exec $2
    Pop $3
    ${IfThen} $3 == "error" ${|} StrCpy $3 1 ${|}
    ${If} $3 <> 0
    ${AndIf} $4 != "-"
      IntOp $1 $1 * ${COMMAND_DONE}
      IntOp $1 $1 + $3
      SetErrorLevel $1
      ${ExitDo}
    ${EndIf}
    IntOp $1 $1 + 1
  ${Loop}
SectionEnd
