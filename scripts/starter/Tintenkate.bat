@echo off
rem Opens Die Tintenkate in its own window.
where node >nul 2>nul
if errorlevel 1 (
  echo Die Tintenkate braucht Node.js ab Version 20.19: https://nodejs.org
  pause
  exit /b 1
)
node "%~dp0start.mjs" || pause
