import type { Database, Sql } from '../db/database'
import { actAs, type Caller } from '../identity'
import { openSchema } from '../schema/openSchema'
import { type AccessEntry, COMMANDS, type Command, readAccessList } from './list'

export const id = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`
export const signedIn = (userId: string): Caller => ({
  role: 'authenticated',
  userId,
  claims: { sub: userId, role: 'authenticated' },
})

export const COMPANY = id(1)
export const NEIGHBOUR_COMPANY = id(2)
export const BRANCH = id(11)
export const OTHER_BRANCH = id(12)
export const NEIGHBOUR_BRANCH = id(13)
export const CASHIER = id(21)
export const OWNER = id(22)
export const NEIGHBOUR = id(23)
export const OPERATOR = id(24)
export const BRANCH_MANAGER = id(25)
export const OTHER_CASHIER = id(26)

export const PEOPLE = [
  [CASHIER, 'cashier', COMPANY, BRANCH],
  [OWNER, 'customer_admin', COMPANY, null],
  [NEIGHBOUR, 'customer_admin', NEIGHBOUR_COMPANY, null],
  [OPERATOR, 'global_admin', null, null],
  [BRANCH_MANAGER, 'branch_manager', COMPANY, BRANCH],
  [OTHER_CASHIER, 'cashier', COMPANY, OTHER_BRANCH],
] as const

/** The schema with two companies that know nothing of each other, and their people. */
export async function openCompanies(): Promise<Database> {
  const db = await openSchema()
  await db.exec(`
    insert into customers (id, name) values ('${COMPANY}', 'Here'), ('${NEIGHBOUR_COMPANY}', 'Next door');
    insert into branches (id, customer_id, name, code) values ('${BRANCH}', '${COMPANY}', 'Main', 'M'),
      ('${OTHER_BRANCH}', '${COMPANY}', 'Second', 'S'), ('${NEIGHBOUR_BRANCH}', '${NEIGHBOUR_COMPANY}', 'Theirs', 'T');
  `)
  for (const [person, role, company, branch] of PEOPLE) {
    const name = `${role} ${person.slice(-2)}`
    await db.query(
      `insert into profiles (id, email, full_name, waiter_code, phone) values ($1, $2, $3, $4, '+27825550100')`,
      [person, `${person}@example.com`, name, `12${person.slice(-2)}`],
    )
    await db.query('insert into user_roles (user_id, role) values ($1, $2)', [person, role])
    if (company) {
      await db.query('insert into user_assignments (user_id, customer_id, branch_id) values ($1, $2, $3)', [
        person,
        company,
        branch,
      ])
    }
  }
  return db
}

export async function undone<T>(db: Database, work: (sql: Sql) => Promise<T>): Promise<T> {
  let result: T | undefined
  const undo = new Error('undo')
  await db
    .transaction(async (sql) => {
      result = await work(sql)
      throw undo
    })
    .catch((error) => {
      if (error !== undo) throw error
    })
  return result as T
}

/** Tables that belong to no company. */
export const OPEN_PATH = /^(public|platform)$/

interface Probed {
  table: string
  /** Where the rows lie: a table with secrets has moved away from its name. */
  home: string
  key: string[]
  columns: { name: string; type: string; needed: boolean; refers: string | null }[]
}

/** Filled before, with ids that the rows of all others point at. */
const PEOPLED = ['customers', 'branches', 'profiles']
/** Say who somebody is. His rows are there as well, and get the ids by which the tries find them. */
const STANDING = ['user_roles', 'user_assignments']

const PROBED = `
  select c.relname as table, c.oid::regclass::text as home,
    coalesce((select json_agg(a.attname) from pg_index i join pg_attribute a on a.attrelid = i.indrelid and a.attnum = any(i.indkey)
      where i.indrelid = c.oid and i.indisprimary), '[]') as key,
    (select json_agg(json_build_object('name', a.attname, 'type', format_type(a.atttypid, null),
        'needed', a.attnotnull and not a.atthasdef or a.attnum = 1, 'refers', (
          select f.confrelid::regclass::text from pg_constraint f
          where f.conrelid = c.oid and f.contype = 'f' and f.conkey = array[a.attnum] limit 1)))
      from pg_attribute a where a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped and a.attgenerated = '') as columns
  from pg_class c
  where c.relkind = 'r' and c.relnamespace in ('public'::regnamespace, 'access'::regnamespace)
  order by 1`

const OF_TYPE: Record<string, unknown> = {
  text: 'x',
  boolean: true,
  jsonb: {},
  json: {},
  date: '2026-01-05',
  'timestamp with time zone': '2026-01-05T08:00:00Z',
  'time without time zone': '08:00',
  'text[]': [],
  'uuid[]': [],
  'numeric[]': [],
}

/** Runs each statement by itself and undoes it; answers whether it reached a row. */
const TRY_ALL = `
  create function public.try_all(_tries jsonb) returns jsonb language plpgsql as $$
  declare
    _try text;
    _rows int;
    _outcomes jsonb := '[]';
  begin
    for _try in select jsonb_array_elements_text(_tries) loop
      begin
        execute _try;
        get diagnostics _rows = row_count;
        raise exception using errcode = 'TRIED';
      exception
        when sqlstate 'TRIED' then _outcomes := _outcomes || to_jsonb(_rows > 0);
        when insufficient_privilege then _outcomes := _outcomes || 'false';
        -- The row is a copy of one that stands there: only who may write gets as far as this.
        when unique_violation then _outcomes := _outcomes || 'true';
        when others then _outcomes := _outcomes || to_jsonb(sqlerrm);
      end;
    end loop;
    return _outcomes;
  end $$`

/** What became of each statement when somebody tried it: whether it reached a row, or the error. */
export async function tryAll(sql: Sql, caller: Caller, statements: string[]): Promise<unknown[]> {
  await actAs(sql, caller)
  const { rows } = await sql.query<{ outcomes: unknown[] }>('select try_all($1) as outcomes', [
    JSON.stringify(statements),
  ])
  await sql.exec('reset role')
  return rows[0]!.outcomes
}

/**
 * Keys, checks and triggers would ask for believable rows; the row rules hold all the same, and so do the triggers
 * that look at what a row names.
 */
const WITHOUT_CHECKS = `
  set local session_replication_role = replica;
  do $$ declare c record; begin
    for c in select tgrelid::regclass as home, tgname from pg_trigger
      where pg_get_triggerdef(oid) like '%''authenticated''%'
    loop execute format('alter table %s enable always trigger %I', c.home, c.tgname); end loop;
    for c in select conrelid::regclass as home, conname from pg_constraint
      where contype = 'c' and conrelid <> 0 and conname not like '%\\_finite' and connamespace in ('public'::regnamespace, 'access'::regnamespace)
    loop execute format('alter table %s drop constraint %I', c.home, c.conname); end loop;
  end $$`

/** Else a copy of a row would be refused for what the two have in common. No table is published without its key. */
export const allowCopies = (sql: Sql) =>
  sql.exec(`drop publication supabase_realtime;
  do $$ declare i record; begin
    for i in select conrelid::regclass as home, conname from pg_constraint
      where contype in ('u', 'p') and connamespace in ('public'::regnamespace, 'access'::regnamespace)
    loop execute format('alter table %s drop constraint %I cascade', i.home, i.conname); end loop;
    for i in select indexrelid::regclass as name from pg_index join pg_class on pg_class.oid = indrelid
      where indisunique and relnamespace in ('public'::regnamespace, 'access'::regnamespace)
    loop execute format('drop index %s', i.name); end loop;
  end $$`)

interface Try {
  entry: AccessEntry
  command: Command
  statement: string
}

export function insertOf(home: string, row: object): string {
  const names = Object.keys(row).join(', ')
  return `insert into ${home} (${names}) select ${names} from ${recordOf(home, row)}`
}

const recordOf = (home: string, row: object) =>
  `jsonb_populate_record(null::${home}, '${JSON.stringify(row)}')`

interface Filled extends Pick<Probed, 'table' | 'home' | 'columns'> {
  row: Record<string, unknown>
}

/**
 * Gives every table one row of the company, at its main branch and of one person, which points at the rows of
 * its parents. Answers what can be tried on it, and which conditions of the list it meets.
 */
export async function fillTables(sql: Sql, person = CASHIER) {
  await sql.exec(WITHOUT_CHECKS)
  await sql.exec(TRY_ALL)
  const entries = new Map(readAccessList().map((entry) => [entry.table, entry]))
  const { rows: tables } = await sql.query<Probed>(PROBED)
  const { rows: ids } = await sql.query<{ table: string; id: string }>(
    `select relname as table, md5(relname)::uuid as id from pg_class where relkind = 'r'`,
  )
  const rowOf = new Map(ids.map((row) => [row.table, row.id]))
  rowOf.set('customers', COMPANY).set('branches', BRANCH).set('profiles', person)
  const fill = (entry: AccessEntry, { name, type, needed, refers }: Probed['columns'][number]) => {
    const path = entry.paths.find((path) => new RegExp(`^${name}\\b`).test(path))
    if (refers) return rowOf.get(refers.replace(/^\w+\./, '')) ?? null
    if (name === 'id' && type === 'uuid') return rowOf.get(entry.table)
    if (path?.endsWith('=self')) return person
    if (path && !OPEN_PATH.test(path)) return COMPANY
    return needed ? (OF_TYPE[type] ?? (type === 'uuid' ? rowOf.get(entry.table) : 1)) : undefined
  }

  const tries: Try[] = []
  const filled: Filled[] = []
  const conditions = new Map<string, string>()
  for (const { table, home, columns, key } of tables) {
    const entry = entries.get(table)!
    const values = columns.map((column) => [column.name, fill(entry, column)] as const)
    const row = Object.fromEntries(values.filter(([, value]) => value !== undefined))
    const insert = insertOf(home, row)
    if (STANDING.includes(table)) {
      await sql.exec(`update ${home} set id = '${row.id}' where user_id = '${person}'`)
    } else if (!PEOPLED.includes(table)) {
      // What the schema brought or a trigger made would be in its way.
      await sql.exec(`delete from ${home}; ${insert}`)
    }
    filled.push({ table, home, columns, row })

    const at = key.length ? key : Object.keys(row)
    const where = key.length
      ? `where ${key.map((name) => `${name} = '${row[name]}'`).join(' and ')}`
      : `where (${at.join(', ')}) = (select ${at.join(', ')} from ${recordOf(home, row)})`
    const statements = {
      select: `select from ${home} ${where}`,
      insert,
      update: `update ${home} set ${at[0]} = ${at[0]} ${where}`,
      delete: `delete from ${home} ${where}`,
    }
    for (const command of COMMANDS) {
      tries.push({ entry, command, statement: statements[command] })
      for (const { condition } of entry[command]) {
        if (condition) conditions.set(table + condition, `select (${condition}) as met from ${home} ${where}`)
      }
    }
  }
  // Staff work on it while it is open.
  await sql.exec(`update sales set order_status = 'pending', payment_status = 'pending'`)
  /** The conditions that the rows meet when he asks: some are about him. */
  const metFor = async (caller: Caller) => {
    await sql.query(`select set_config('request.jwt.claims', $1, true)`, [JSON.stringify(caller.claims)])
    const met = new Set<string>()
    for (const [name, query] of conditions) {
      if ((await sql.query<{ met: boolean }>(query)).rows[0]?.met) met.add(name)
    }
    return met
  }
  return { tries, metFor, filled }
}
