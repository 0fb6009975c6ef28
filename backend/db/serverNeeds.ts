import { StartError } from '../startError'
import type { Sql } from './database'

/** Making the schema anew beside the old one holds a lock on each table and index of both. */
const LOCKS = 256

/** What an ordinary database user lacks, each with the line by which a superuser gives it. */
const NEEDS = `
  with lacking as (
    select 1 as place, format('create role %s nologin noinherit%s;', name, case name when 'service_role' then ' bypassrls' else '' end) as line
    from unnest(array['anon', 'authenticated', 'service_role']) as name
    where to_regrole(name) is null
    union all
    select 2, format('grant anon, authenticated, service_role to %I;', current_user)
    where not coalesce((select bool_and(pg_has_role(current_user, oid, 'member')) and count(*) = 3 from pg_roles
      where rolname in ('anon', 'authenticated', 'service_role')), false)
    union all
    select 3, format('grant set on parameter session_replication_role to %I;', current_user)
    where not has_parameter_privilege(current_user, 'session_replication_role', 'set')
    union all
    select 4, format('alter database %I owner to %I;', datname, current_user)
    from pg_database where datname = current_database() and not pg_has_role(current_user, datdba, 'member')
  )
  select line from lacking where not (select rolsuper from pg_roles where rolname = current_user)
  union all
  select 'alter system set max_locks_per_transaction = 512; -- and restart Postgres'
  where current_setting('max_locks_per_transaction')::integer < ${LOCKS}`

const OLDEST = 15

/** Says in one message all that a superuser has to do once, instead of failing half way through the tables. */
export async function refuseUnfitServer(sql: Sql): Promise<void> {
  const version = await sql.query<{ major: number }>(
    `select current_setting('server_version_num')::integer / 10000 as major`,
  )
  const { major } = version.rows[0]!
  if (major < OLDEST) throw new StartError(`Postgres ${OLDEST} or newer is needed; this server is ${major}.`)
  const { rows } = await sql.query<{ line: string }>(NEEDS)
  if (rows.length === 0) return
  throw new StartError(
    `The database needs this once, by a superuser (sudo -u postgres psql):\n${rows.map(({ line }) => `  ${line}`).join('\n')}`,
  )
}
