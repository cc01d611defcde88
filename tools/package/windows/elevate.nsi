; elevate.exe [/wait] PROGRAM [SWITCH ...]: starts a program with an administrator's rights. Windows asks the user first.
; With /wait it shows no window of the program, waits for its end and returns its exit code.
!include common.nsh
RequestExecutionLevel user
SilentInstall silent

!define SEE_MASK_NOCLOSEPROCESS 0x40
; The size of SHELLEXECUTEINFO. In it "p" also stands for numbers that are followed by a pointer, which aligns them.
!if ${NSIS_PTR_SIZE} > 4
  !define INFO_SIZE 112
!else
  !define INFO_SIZE 60
!endif

Section
  ${GetParameters} $0
  StrCpy $6 $0 6
  ${IfThen} $6 == "/wait " ${|} StrCpy $0 $0 "" 6 ${|}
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

  StrCpy $7 1
  ${IfThen} $6 == "/wait " ${|} StrCpy $7 0 ${|}
  ; In the system's own folder: the program must not keep this one in use, and a bare name such as "sc" can't mean
  ; another program of that name.
  System::Call '*(i ${INFO_SIZE}, i ${SEE_MASK_NOCLOSEPROCESS}, p 0, w "runas", w r4, w r5, w "$SYSDIR", p r7, p, p, p, p, p, p, p) p .r1'
  System::Call 'shell32::ShellExecuteExW(p r1) i .r2'
  ${If} $2 = 0
    SetErrorLevel 1
  ${ElseIf} $6 == "/wait "
    System::Call '*$1(i, i, p, p, p, p, p, p, p, p, p, p, p, p, p .r2)'
    System::Call 'kernel32::WaitForSingleObject(p r2, i -1)'
    System::Call 'kernel32::GetExitCodeProcess(p r2, *i .r3)'
    SetErrorLevel $3
  ${EndIf}
SectionEnd
