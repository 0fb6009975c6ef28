#!/bin/sh
# Saves all that a shop's own server holds, into a new folder below the one that is named. Each night by cron, with the server's
# settings, and then to another place:
#   set -a; . /etc/tillora.env; scripts/backup.sh /var/backups/tillora
# The keys go with it: without them nobody stays signed in, web shops' passwords can't be read, and tills need new certificates.
set -eu

data=${TILLORA_DATA_DIR:-.data}
target=$1/$(date +%F-%H%M%S)
draft=$target.unfinished
mkdir -p "$draft"
trap 'rm -rf "$draft"' EXIT
chmod 700 "$draft"

if [ -n "${DATABASE_URL:-}" ]; then
  . "$(dirname "$0")/database-url.sh"
  # First the database: each file lies there before a row names it.
  pg_dump --format=custom --file="$draft/database" "$url"
elif [ -e "$data/lock" ] && ps -p "$(sed 's/[^0-9]*\([0-9]*\).*/\1/' "$data/lock")" >/dev/null; then
  echo "The embedded database can only be copied while Tillora stands still. Stop it for the moment; tills go on selling." >&2
  exit 1
fi
# It answers 1 when somebody uploaded or removed a file meanwhile: what the database names is there.
tar --create --file="$draft/files.tar" --directory="$data" --exclude='./set-aside-*' --exclude=./lock . || [ $? -eq 1 ]
mv "$draft" "$target"
echo "$target"

# A month of them is kept.
find "$1" -mindepth 1 -maxdepth 1 -type d -name '20??-??-??-??????' -mtime +30 -exec rm -r {} +
