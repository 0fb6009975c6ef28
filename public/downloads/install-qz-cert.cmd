@echo off
setlocal
rem A double click is all it takes. Windows PowerShell runs what stands below the line "exit /b", read from this file,
rem so that no execution policy is in its way.

set "INSTALLER=%~f0"
rem Whoever allows the installation may be somebody else, with folders of his own.
set "USER_DATA=%~1"
if not defined USER_DATA set "USER_DATA=%APPDATA%"

powershell -NoProfile -ExecutionPolicy Bypass -Command "if (([Security.Principal.WindowsPrincipal] [Security.Principal.WindowsIdentity]::GetCurrent()).IsInRole([Security.Principal.WindowsBuiltInRole]::Administrator)) { exit 0 } else { exit 1 }"
if not errorlevel 1 goto install

echo Requesting Administrator rights...
powershell -NoProfile -ExecutionPolicy Bypass -Command "$q = [string][char]34; Start-Process $env:ComSpec -Verb RunAs -ArgumentList ('/d /s /c ' + $q + $q + $env:INSTALLER + $q + ' ' + $q + $env:USER_DATA + $q + $q)" 2>nul
if not errorlevel 1 exit /b 0
echo ERROR: Administrator rights were not given. Run this file again and click Yes.
pause
exit /b 1

:install
title Tillora - QZ Tray Trust Cert Installer
echo.
echo ===============================================
echo  Tillora - QZ Tray Trust Certificate Installer
echo ===============================================
echo.
powershell -NoProfile -ExecutionPolicy Bypass -Command "$text = [IO.File]::ReadAllText($env:INSTALLER); & ([ScriptBlock]::Create($text.Substring($text.IndexOf('#' + 'PowerShell'))))"
set "RESULT=%errorlevel%"
echo.
pause
exit /b %RESULT%

#PowerShell
$ErrorActionPreference = 'Stop'
# Drawing the progress takes Windows PowerShell longer than the download.
$ProgressPreference = 'SilentlyContinue'
trap {
  Write-Host "ERROR: $_"
  exit 1
}

Write-Host 'Downloading Tillora trust certificate...'
$file = Join-Path $env:TEMP 'tillora-override.crt'
try {
  # Older Windows doesn't offer by itself what servers ask for today.
  [Net.ServicePointManager]::SecurityProtocol = [Net.ServicePointManager]::SecurityProtocol -bor [Net.SecurityProtocolType]::Tls12
  Invoke-WebRequest -UseBasicParsing -Uri '{{BACKEND}}/functions/v1/qz-sign?action=cert' -Headers @{ apikey = '{{ANON_KEY}}' } -OutFile $file
} catch {
  Write-Host "ERROR: download failed - $($_.Exception.Message)"
  exit 1
}
if ((Get-Content -LiteralPath $file -Raw) -notmatch 'BEGIN CERTIFICATE') {
  Write-Host 'ERROR: downloaded file is not a certificate'
  exit 1
}

$installs = @('C:\Program Files\QZ Tray', 'C:\Program Files (x86)\QZ Tray' | Where-Object { Test-Path -LiteralPath $_ })
$folders = @($installs | ForEach-Object { "$_\auth"; $_ }) + "$env:USER_DATA\qz\auth"
$folders = @($folders | Where-Object {
  (Test-Path -LiteralPath $_) -or (New-Item -ItemType Directory -Force -Path $_ -ErrorAction SilentlyContinue)
})
if ($folders.Count -eq 0) {
  Write-Host 'ERROR: QZ Tray is not installed. Install it from https://qz.io/download/ and re-run.'
  exit 1
}

$written = 0
foreach ($folder in $folders) {
  $target = "$folder\override.crt"
  try {
    Copy-Item -LiteralPath $file -Destination $target -Force
    Write-Host "Installed: $target"
    $written++
  } catch {
    Write-Host "Skipped (not writable): $target"
  }
}
Remove-Item -LiteralPath $file -ErrorAction SilentlyContinue
if ($written -eq 0) {
  Write-Host 'ERROR: could not write override.crt anywhere.'
  exit 1
}

# Chrome and Edge ask before a page may reach QZ Tray, and one wrong answer would stop this terminal's printing.
$site = '{{SITE}}'
if ($site) {
  foreach ($browser in 'Google\Chrome', 'Microsoft\Edge') {
    $list = "HKLM:\SOFTWARE\Policies\$browser\LoopbackNetworkAllowedForUrls"
    try {
      # Creating a key that exists would empty it.
      if (-not (Test-Path $list)) { New-Item -Path $list -Force | Out-Null }
      $key = Get-Item $list
      $names = @($key.GetValueNames())
      if (@($names | ForEach-Object { $key.GetValue($_) }) -contains $site) { continue }
      $number = 1
      while ($names -contains "$number") { $number++ }
      New-ItemProperty -Path $list -Name "$number" -Value $site -PropertyType String | Out-Null
    } catch {
      Write-Host "WARNING: could not allow $site to reach QZ Tray in ${browser}. Click Allow when the browser asks."
    }
  }
}

Write-Host 'Restarting QZ Tray...'
Get-Process -Name 'QZ Tray', 'qz-tray', 'QZTray' -ErrorAction SilentlyContinue | Stop-Process -Force -ErrorAction SilentlyContinue
# Its program only starts it: what runs is Java.
Get-CimInstance Win32_Process -Filter "Name LIKE 'java%'" -ErrorAction SilentlyContinue |
  Where-Object { $_.CommandLine -match 'qz-tray\.jar' } |
  ForEach-Object { Stop-Process -Id $_.ProcessId -Force -ErrorAction SilentlyContinue }
Start-Sleep -Seconds 2
$program = $installs | ForEach-Object { "$_\QZ Tray.exe"; "$_\qz-tray.exe" } |
  Where-Object { Test-Path -LiteralPath $_ } | Select-Object -First 1
if ($program) {
  # By way of the desktop it runs as the person who works here, and not as an administrator.
  Start-Process "$env:WINDIR\explorer.exe" -ArgumentList "`"$program`""
  Write-Host 'QZ Tray restarted.'
} else {
  Write-Host 'WARNING: could not find QZ Tray.exe - please start QZ Tray manually.'
}

Write-Host ''
Write-Host 'DONE.'
Write-Host 'Next: sign in to Tillora once while ONLINE so this terminal caches the signing key.'
