import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { accessSql } from '../access/policies'
import type { Sql } from '../db/database'

/**
 * Each domain has a folder with some of these files. All domains run one phase before any runs the next,
 * so that a key, a view or a trigger may name the tables of every other domain. `functions.sql` holds what
 * any of them may call, such as the trigger functions that all domains share.
 */
const PHASES = [
  'functions.sql',
  'tables.sql',
  'keys.sql',
  'views.sql',
  'logic.sql',
  'procedures.sql',
] as const

export const SCHEMA_DIR = import.meta.dirname

/** The schema's files in the order in which they run, from any folder that is laid out like this one. */
export function schemaFiles(schemaDir = SCHEMA_DIR): string[] {
  const domains = readdirSync(schemaDir, { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .map((entry) => entry.name)
    .sort()
  return PHASES.flatMap((phase) =>
    domains.map((domain) => join(schemaDir, domain, phase)).filter((file) => existsSync(file)),
  )
}

/** A function may call any other, whatever the order of their files: all are checked once they are there. */
const CHECK_FUNCTIONS = `
set check_function_bodies = on;
do $$
declare
  _function record;
begin
  for _function in
    select pg_proc.oid, lanname from pg_proc join pg_language on pg_language.oid = prolang
    where pronamespace::regnamespace::text in ('public', 'internal', 'access') and lanname in ('sql', 'plpgsql')
  loop
    if _function.lanname = 'sql' then
      perform fmgr_sql_validator(_function.oid);
    else
      perform plpgsql_validator(_function.oid);
    end if;
  end loop;
exception
  when others then raise exception '%: %', _function.oid::regprocedure, sqlerrm;
end $$;
`

export async function loadSchema(sql: Sql, schemaDir = SCHEMA_DIR): Promise<void> {
  await sql.exec('set check_function_bodies = off;')
  for (const file of schemaFiles(schemaDir)) {
    const text = readFileSync(file, 'utf8')
    try {
      await sql.exec(text)
    } catch (error) {
      const { message, position } = error as Error & { position?: string }
      const line = position ? `:${text.slice(0, Number(position)).split('\n').length}` : ''
      throw new Error(`${relative(process.cwd(), file)}${line}: ${message}`, { cause: error })
    }
  }
  await sql.exec(CHECK_FUNCTIONS)
  if (schemaDir === SCHEMA_DIR) await sql.exec(await accessSql(sql))
}
