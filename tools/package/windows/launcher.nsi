; Starts the program with its own Node, without a console window, and passes its switches on.
!include common.nsh
RequestExecutionLevel user
SilentInstall silent

Section
  ${GetParameters} $0
  SetOutPath $EXEDIR
  ExecShell open "$EXEDIR\node.exe" '"$EXEDIR\main\index.js" $0' SW_HIDE
SectionEnd
