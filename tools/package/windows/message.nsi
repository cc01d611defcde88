; message.exe: shows the text in TOLVANE_MESSAGE, for when the program can't start and has no window to say why.
!include common.nsh
RequestExecutionLevel user
SilentInstall silent
Caption "${NAME}"

Section
  ReadEnvStr $0 TOLVANE_MESSAGE
  MessageBox MB_OK|MB_ICONSTOP|MB_SETFOREGROUND $0
SectionEnd
