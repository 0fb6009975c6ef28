#!/bin/sh
# Brings back what backup.sh has saved, into an empty database and an empty data folder, while Tillora stands still:
#   set -a; . /etc/tillora.env; scripts/restore.sh /var/backups/tillora/2027-01-03-030000
set -eu

data=${TILLORA_DATA_DIR:-.data}
[ -f "$1/files.tar" ] || { echo "There is no backup in $1." >&2; exit 1; }
if [ -n "$(ls -A "$data" 2>/dev/null)" ]; then
  echo "The data folder $data isn't empty. Move what lies there to another place." >&2
  exit 1
fi

if [ -f "$1/database" ] && [ -z "${DATABASE_URL:-}" ]; then
  echo "This backup is of a database server: name an empty database in DATABASE_URL." >&2
  exit 1
elif [ ! -f "$1/database" ] && [ -n "${DATABASE_URL:-}" ]; then
  echo "This backup is of the embedded database: leave out DATABASE_URL." >&2
  exit 1
fi

if [ -n "${DATABASE_URL:-}" ]; then
  . "$(dirname "$0")/database-url.sh"
  if [ "$(psql --no-psqlrc --tuples-only --no-align --command="select to_regclass('internal.deployment') is null" "$url")" != t ]; then
    echo "The database behind DATABASE_URL isn't empty. Create a new one for what comes back." >&2
    exit 1
  fi
  pg_restore --clean --if-exists --no-owner --single-transaction --dbname="$url" "$1/database"
fi
mkdir -p "$data"
tar --extract --file="$1/files.tar" --directory="$data"
