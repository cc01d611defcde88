@rem Runs a command with an administrator's rights, waits for it, and passes its exit code on.
@start "" /wait "%~dp0..\..\..\..\elevate.exe" /wait %*
@exit /b %errorlevel%
