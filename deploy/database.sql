-- Once, by the database server's own administrator, with a password of letters and digits; then restart it for the last line:
--   sudo -u postgres psql -v password=CHOOSE_ONE -f deploy/database.sql && sudo systemctl restart postgresql
create role anon nologin noinherit;
create role authenticated nologin noinherit;
create role service_role nologin noinherit bypassrls;
create role tillora login password :'password';
grant anon, authenticated, service_role to tillora;
-- Backups come back with triggers and keys switched off, and so does the data of an earlier release.
grant set on parameter session_replication_role to tillora;
-- Without what a server may put into each new database: the next release would have to move that as well.
create database tillora owner tillora template template0;
-- A new release makes its tables beside the old ones, and holds them all.
alter system set max_locks_per_transaction = 512;
