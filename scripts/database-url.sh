# For backup.sh and restore.sh: `url` is DATABASE_URL without its password, which goes by the environment, for everybody on the
# machine may read a command's arguments.
url=$(node -p 'const url = new URL(process.env.DATABASE_URL); url.password = ""; url.href')
PGPASSWORD=$(node -p 'decodeURIComponent(new URL(process.env.DATABASE_URL).password)')
export PGPASSWORD
