@rem Runs the commands that it is given, or those in ELEVATED_COMMANDS, with an administrator's rights. It waits for them
@rem and passes their exit code on.
@setlocal EnableDelayedExpansion
@"%~dp0..\..\..\..\elevate.exe" /wait "%~dp0commands.exe" %* !ELEVATED_COMMANDS!
@exit /b %errorlevel%
