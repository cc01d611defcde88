; Ends what runs from the program's folder, for the installer and the uninstaller: Windows replaces no file that is in
; use. The program itself gets the time to save everything; the adb server and the helper programs need none.

; The program starts the installer first and quits then, which may take a while.
!define SECONDS_TO_QUIT 30
!define PROCESS_LIST_BYTES 65536
!define PROCESS_QUERY_LIMITED_INFORMATION 0x1000

Var isConnectServiceRunning
Var isSyncServiceRunning

!macro Services verb
  !insertmacro Service${verb} DunmereService $isConnectServiceRunning
  !insertmacro Service${verb} quorSyncService $isSyncServiceRunning
!macroend
; "net" waits until the service has stopped, and fails where it wasn't running.
!macro ServiceStop name isRunning
  nsExec::Exec '"$SYSDIR\net.exe" stop ${name}'
  Pop $0
  ${IfThen} $0 == 0 ${|} StrCpy ${isRunning} 1 ${|}
!macroend
; A service that the user has stopped stays so.
!macro ServiceStart name isRunning
  ${If} ${isRunning} == 1
    nsExec::Exec '"$SYSDIR\net.exe" start ${name}'
    Pop $0
  ${EndIf}
!macroend
!macro ServiceRemove name isRunning
  !insertmacro ServiceStop ${name} ${isRunning}
  nsExec::Exec '"$SYSDIR\sc.exe" delete ${name}'
  Pop $0
!macroend

; `un` is "un." for the uninstaller, which can only call functions of its own.
!macro RunningPrograms un
  ; Calls the function $R0 for each program that runs from the folder, with its process id in $R1.
  Function ${un}ForEachProgram
    System::Alloc ${PROCESS_LIST_BYTES}
    Pop $R2
    System::Call 'kernel32::K32EnumProcesses(p R2, i ${PROCESS_LIST_BYTES}, *i .R3)'
    StrLen $R4 "$INSTDIR\"
    ${DoWhile} $R3 > 0
      IntOp $R3 $R3 - 4
      IntPtrOp $R5 $R2 + $R3
      System::Call '*$R5(i .R1)'
      System::Call 'kernel32::OpenProcess(i ${PROCESS_QUERY_LIMITED_INFORMATION}, i 0, i R1) p .R5'
      ${If} $R5 P<> 0
        System::Call 'kernel32::QueryFullProcessImageNameW(p R5, i 0, w .R6, *i ${NSIS_MAX_STRLEN})'
        System::Call 'kernel32::CloseHandle(p R5)'
        StrCpy $R7 $R6 $R4
        ${If} $R7 == "$INSTDIR\"
        ${AndIf} $R6 != $EXEPATH
          Call $R0
        ${EndIf}
      ${EndIf}
    ${Loop}
    System::Free $R2
  FunctionEnd

  ; As Ctrl+C in its console, upon which the program saves everything and ends.
  Function ${un}AskToEnd
    System::Call 'kernel32::AttachConsole(i R1) i .R5'
    ${If} $R5 <> 0
      System::Call 'kernel32::SetConsoleCtrlHandler(p 0, i 1)'
      System::Call 'kernel32::GenerateConsoleCtrlEvent(i 0, i 0)'
      System::Call 'kernel32::FreeConsole()'
    ${EndIf}
  FunctionEnd

  Function ${un}End
    nsExec::Exec '"$SYSDIR\taskkill.exe" /f /pid $R1'
    Pop $R5
  FunctionEnd

  ; Windows lets nobody write to the file of a running program. Returns 1 in $0 while it runs, for up to $1 seconds.
  Function ${un}WaitForProgram
    ${Do}
      StrCpy $0 0
      ${IfNotThen} ${FileExists} "$INSTDIR\node.exe" ${|} ${ExitDo} ${|}
      ClearErrors
      FileOpen $2 "$INSTDIR\node.exe" a
      ${IfNot} ${Errors}
        FileClose $2
        ${ExitDo}
      ${EndIf}
      StrCpy $0 1
      ${IfThen} $1 <= 0 ${|} ${ExitDo} ${|}
      IntOp $1 $1 - 1
      Sleep 1000
    ${Loop}
  FunctionEnd

  ; Waits $1 seconds for the program to end by itself. One that is still in use is only closed when the user agrees.
  Function ${un}LetProgramEnd
    Call ${un}WaitForProgram
    ${IfThen} $0 == 0 ${|} Return ${|}
    ${IfNotThen} ${Cmd} `MessageBox MB_OKCANCEL|MB_ICONEXCLAMATION $(isRunning) /SD IDOK IDOK` ${|} Abort ${|}
    GetFunctionAddress $R0 ${un}AskToEnd
    Call ${un}ForEachProgram
    StrCpy $1 ${SECONDS_TO_QUIT}
    Call ${un}WaitForProgram
  FunctionEnd

  Function ${un}EndPrograms
    GetFunctionAddress $R0 ${un}End
    Call ${un}ForEachProgram
  FunctionEnd
!macroend
