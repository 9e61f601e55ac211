@echo off
rem Shows Die Tintenkate in the default browser.
cd /d "%~dp0"
where node >nul 2>nul
if errorlevel 1 (
  echo Die Tintenkate braucht Node.js ab Version 20.19: https://nodejs.org
  pause
  exit /b 1
)
start "Tintenkate Server" /min node local-service\server.mjs
timeout /t 2 /nobreak >nul
start "" http://127.0.0.1:8787/
