@echo off
rem Opens Die Tintenkate in its own window.
if not exist "%~dp0start.mjs" (
  echo Bitte entpacke zuerst die ganze ZIP-Datei und starte dann Tintenkate.bat im entpackten Ordner.
  pause
  exit /b 1
)
where node >nul 2>nul
if errorlevel 1 (
  echo Die Tintenkate braucht Node.js ab Version 20.19: https://nodejs.org
  pause
  exit /b 1
)
node "%~dp0start.mjs" || pause
