#!/bin/sh
# Runs a command beside a Postgres server that exists only meanwhile:
#   scripts/with-postgres.sh npx vitest run backend
# The server listens on a socket in its own folder, so no port can clash. Several tests make the whole schema at once, each
# in one transaction that locks every table.
set -eu

bin=${POSTGRES_BIN:-$(ls -d /usr/lib/postgresql/*/bin 2>/dev/null | sort -V | tail -n 1)}
if [ ! -x "$bin/initdb" ]; then
  echo "No Postgres server is installed. Install one (Debian: apt-get install postgresql) or name its programs' folder in POSTGRES_BIN." >&2
  exit 1
fi

folder=$(mktemp -d)
as_owner() { "$@"; }
if [ "$(id -u)" = 0 ]; then
  # The server refuses to run as root.
  chown postgres "$folder"
  as_owner() { (cd "$folder" && runuser -u postgres -- "$@"); }
fi

stop() {
  as_owner "$bin/pg_ctl" -D "$folder/data" -m immediate stop >/dev/null 2>&1 || true
  rm -rf "$folder"
}
trap stop EXIT
trap 'exit 130' INT TERM

as_owner "$bin/initdb" -D "$folder/data" -U postgres -A trust -E UTF8 --locale=C.UTF-8 >/dev/null
as_owner "$bin/pg_ctl" -D "$folder/data" -l "$folder/log" -w start \
  -o "-k $folder -c listen_addresses='' -c fsync=off -c full_page_writes=off \
    -c max_locks_per_transaction=512" >/dev/null

DATABASE_URL="postgres://postgres@$(printf %s "$folder" | sed 's|/|%2F|g')/postgres" "$@"
