#!/usr/bin/env bash
# Installs Tillora's trust certificate into QZ Tray, so that it prints without asking.
set -euo pipefail

echo 'Tillora - QZ Tray Trust Certificate Installer'
echo '============================================='

if [ "$(id -u)" -ne 0 ]; then
  echo "ERROR: Please run with sudo:  sudo bash $(basename "$0")"
  exit 1
fi

# With sudo the home folder may be root's, and QZ Tray runs as the person who works here.
user=${SUDO_USER:-root}
as_user() {
  if [ "$user" = root ]; then "$@"; else sudo -u "$user" "$@"; fi
}

system=$(uname -s)
case $system in
  Darwin)
    home=$(dscl . -read "/Users/$user" NFSHomeDirectory | sed 's/^NFSHomeDirectory: *//')
    installs=('/Applications/QZ Tray.app/Contents/Resources')
    own="$home/Library/Application Support/qz/auth"
    ;;
  Linux)
    home=$(getent passwd "$user" | cut -d: -f6)
    installs=(/opt/qz-tray '/opt/QZ Tray' /usr/share/qz-tray)
    own="$home/.qz/auth"
    ;;
  *)
    echo "ERROR: Unsupported OS: $system"
    exit 1
    ;;
esac

folders=()
for install in "${installs[@]}"; do
  if [ -d "$install" ]; then folders+=("$install/auth" "$install"); fi
done
if [ -d "$home" ]; then folders+=("$own"); fi
if [ ${#folders[@]} -eq 0 ]; then
  echo 'ERROR: QZ Tray installation not found. Install QZ Tray from https://qz.io/download/ and re-run.'
  exit 1
fi
echo 'Target folders:'
printf '  %s\n' "${folders[@]}"

echo 'Downloading trust certificate...'
address='{{BACKEND}}/functions/v1/qz-sign?action=cert'
key='apikey: {{ANON_KEY}}'
file=$(mktemp)
trap 'rm -f "$file"' EXIT
if command -v curl >/dev/null; then
  curl -fsS -H "$key" -o "$file" "$address"
else
  wget -nv --header="$key" -O "$file" "$address"
fi
if ! grep -q 'BEGIN CERTIFICATE' "$file"; then
  echo 'ERROR: Downloaded file is not a valid certificate.'
  head -n 5 "$file"
  exit 1
fi

install_into() {
  if [ "$1" = "$own" ]; then
    as_user mkdir -p "$1" && install -o "$user" -m 0644 "$file" "$1/override.crt"
  else
    mkdir -p "$1" && install -m 0644 "$file" "$1/override.crt"
  fi
}
written=0
for folder in "${folders[@]}"; do
  if install_into "$folder" 2>/dev/null; then
    echo "Installed: $folder/override.crt"
    written=$((written + 1))
  else
    echo "Skipped (not writable): $folder/override.crt"
  fi
done
if [ "$written" -eq 0 ]; then
  echo 'ERROR: Could not install the certificate to any location.'
  exit 1
fi

# Only QZ Tray itself: the bare name may also stand in the path of this script.
echo 'Restarting QZ Tray...'
if [ "$system" = Darwin ]; then
  pkill -f 'QZ Tray\.app/' || true
  sleep 2
  as_user open -a 'QZ Tray' || echo 'WARNING: could not auto-launch QZ Tray; start it manually.'
else
  pkill -f '(^|/)qz-tray(\.jar)?( |$)' || true
  sleep 2
  if command -v qz-tray >/dev/null; then
    as_user nohup qz-tray >/dev/null 2>&1 &
  else
    echo 'WARNING: please start QZ Tray manually.'
  fi
fi

echo
echo 'DONE.'
echo 'Next: sign in to Tillora once while ONLINE so the terminal caches the signing key.'
