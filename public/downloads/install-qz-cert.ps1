# Installs Tillora's trust certificate into QZ Tray, so that it prints without asking.

# Whoever allows the installation may be somebody else, with folders of his own.
param([string] $UserData = $env:APPDATA)

$ErrorActionPreference = 'Stop'
# Drawing the progress takes Windows PowerShell longer than the download.
$ProgressPreference = 'SilentlyContinue'

function Stop-Installer([string[]] $Lines) {
  $Lines | ForEach-Object { Write-Host $_ }
  Read-Host 'Press Enter to exit' | Out-Null
  exit 1
}
trap { Stop-Installer "ERROR: $_" }

$user = [Security.Principal.WindowsPrincipal] [Security.Principal.WindowsIdentity]::GetCurrent()
if (-not $user.IsInRole([Security.Principal.WindowsBuiltInRole]::Administrator)) {
  Write-Host 'This installer needs Administrator rights to write to C:\Program Files\QZ Tray.'
  Write-Host 'Click Yes on the User Account Control prompt that appears next.'
  Start-Sleep -Seconds 2
  $arguments = "-NoProfile -ExecutionPolicy Bypass -File `"$PSCommandPath`" -UserData `"$UserData`""
  try {
    $elevated = Start-Process powershell.exe -Verb RunAs -ArgumentList $arguments -Wait -PassThru
  } catch {
    Stop-Installer @(
      'ERROR: Could not elevate to Administrator.'
      'Please open PowerShell AS ADMINISTRATOR manually and run:'
      "  powershell.exe $arguments"
    )
  }
  exit $elevated.ExitCode
}

Write-Host ''
Write-Host '==============================================='
Write-Host ' Tillora - QZ Tray Trust Certificate Installer'
Write-Host '==============================================='
Write-Host ''

$installs = @('C:\Program Files\QZ Tray', 'C:\Program Files (x86)\QZ Tray' | Where-Object { Test-Path -LiteralPath $_ })
$folders = @($installs | ForEach-Object { "$_\auth"; $_ }) + "$UserData\qz\auth"
$folders = @($folders | Where-Object {
  (Test-Path -LiteralPath $_) -or (New-Item -ItemType Directory -Force -Path $_ -ErrorAction SilentlyContinue)
})
if ($folders.Count -eq 0) {
  Stop-Installer @(
    'ERROR: Could not determine any install location for QZ Tray.'
    'Install QZ Tray first from https://qz.io/download/ and re-run this script.'
  )
}

Write-Host 'Downloading trust certificate...'
$file = Join-Path $env:TEMP 'tillora-override.crt'
try {
  # Older Windows doesn't offer by itself what servers ask for today.
  [Net.ServicePointManager]::SecurityProtocol = [Net.ServicePointManager]::SecurityProtocol -bor [Net.SecurityProtocolType]::Tls12
  Invoke-WebRequest -UseBasicParsing -Uri '{{BACKEND}}/functions/v1/qz-sign?action=cert' -Headers @{ apikey = '{{ANON_KEY}}' } -OutFile $file
} catch {
  Stop-Installer "ERROR: Failed to download certificate: $($_.Exception.Message)"
}
if ((Get-Content -LiteralPath $file -Raw) -notmatch 'BEGIN CERTIFICATE') {
  Stop-Installer (@('ERROR: Downloaded file is not a valid certificate.') + (Get-Content -LiteralPath $file -TotalCount 5))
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
  Stop-Installer 'ERROR: Could not install the certificate to any QZ Tray location.'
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

Write-Host 'Stopping QZ Tray (if running)...'
Get-Process -Name 'QZ Tray', 'qz-tray', 'QZTray' -ErrorAction SilentlyContinue | Stop-Process -Force -ErrorAction SilentlyContinue
# Its program only starts it: what runs is Java.
Get-CimInstance Win32_Process -Filter "Name LIKE 'java%'" -ErrorAction SilentlyContinue |
  Where-Object { $_.CommandLine -match 'qz-tray\.jar' } |
  ForEach-Object { Stop-Process -Id $_.ProcessId -Force -ErrorAction SilentlyContinue }
Start-Sleep -Seconds 2
$program = $installs | ForEach-Object { "$_\QZ Tray.exe"; "$_\qz-tray.exe" } |
  Where-Object { Test-Path -LiteralPath $_ } | Select-Object -First 1
if ($program) {
  Write-Host 'Starting QZ Tray...'
  # By way of the desktop it runs as the person who works here, and not as an administrator.
  Start-Process "$env:WINDIR\explorer.exe" -ArgumentList "`"$program`""
  Write-Host 'QZ Tray restarted.'
} else {
  Write-Host 'WARNING: could not find QZ Tray.exe - please start QZ Tray manually.'
}

Write-Host ''
Write-Host 'DONE.'
Write-Host 'Next: sign in to Tillora once while ONLINE so the terminal caches the signing key.'
Read-Host 'Press Enter to exit' | Out-Null
