import type { Sql } from '../db/database'
import { type AccessEntry, COMMANDS, type Command, type Grantee, readAccessList } from './list'
import { type Reference, referenceGuard } from './references'
import { signatureGuard } from './signatures'

/**
 * Turns the access list into row-level security. Where somebody may read a row but not all of its columns,
 * the table moves into the schema `access`, which the API doesn't serve, and a view takes its name and
 * answers null in those columns. Foreign keys, triggers and indexes follow the table; embedding goes through
 * the view. A column privilege would refuse `select *`, and row rules can't hide a column.
 * Two things differ on such a view: `on conflict` needs the table itself (`access.profiles`), and so does
 * a publication for table changes.
 */

interface Column {
  name: string
  nullable: boolean
  generated: boolean
  /** The default as SQL. */
  initial: string | null
}

interface Relation {
  name: string
  isView: boolean
  columns: Column[]
  references: Reference[]
}

const CATALOGUE = `
  select c.relname as name, c.relkind = 'v' as "isView",
    json_agg(json_build_object('name', a.attname, 'nullable', not a.attnotnull, 'generated', a.attgenerated <> '',
      'initial', case when a.attgenerated = '' then pg_get_expr(d.adbin, d.adrelid) end) order by a.attnum) as columns,
    (select coalesce(json_agg(json_build_object('column', a.attname, 'table', parent.relname) order by a.attnum), '[]')
      from pg_constraint f
      join pg_class parent on parent.oid = f.confrelid
      join pg_attribute a on a.attrelid = c.oid and f.conkey = array[a.attnum]
      join pg_attribute key on key.attrelid = parent.oid and f.confkey = array[key.attnum] and key.attname = 'id'
      where f.conrelid = c.oid and f.contype = 'f') as references
  from pg_class c
  join pg_attribute a on a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped
  left join pg_attrdef d on d.adrelid = c.oid and d.adnum = a.attnum
  where c.relnamespace = 'public'::regnamespace and c.relkind in ('r', 'v', 'p')
  group by c.oid order by c.relname`

/** Paths of tables that belong to no company. */
const OPEN = ['public', 'platform']

/** Groups that stand in a company or a branch, each wider than the next. */
const STAFF: Grantee['level'][] = ['member', 'manager', 'office', 'admin']
/** Their rights end at a branch unless they work for the whole company. */
const WHOLE: Grantee['level'][] = ['office', 'admin']

const quoted = (text: string) => `'${text.replaceAll("'", "''")}'`
const list = (texts: string[]) => `'{${texts.join(',')}}'`

/** A set that the caller has by level or permission, asked once a statement. */
function reach(
  what: 'tenants' | 'branches' | 'books' | 'employees_seen' | 'employees_kept',
  { level, permissions }: Grantee,
): string {
  const wanted = permissions.length ? `${quoted(level)}, ${list(permissions)}` : quoted(level)
  // Without the cast Postgres would compare with the list as if it were one row.
  return `any((select access.${what}(${wanted}))::uuid[])`
}

/** Follows a path from `column`; `rest` begins with the step that comes next, or is empty at the company. */
function follow(column: string, rest: string, grantee: Grantee, command: Command, depth = 1): string {
  if (rest === '') return `${column} = ${reach('tenants', grantee)}`
  if (rest === '=self')
    return `${column} = (select ${grantee.level === 'arriving' ? 'auth.uid' : 'access.caller'}())`
  if (rest === '=report') return `${column} = any((select access.reports())::uuid[])`
  if (rest.startsWith('>branches.')) return `${column} = ${reach('branches', grantee)}`
  if (rest === '>accounting_books.customer_id') return `${column} = ${reach('books', grantee)}`
  if (rest === '>hr_employees.tenant_id') {
    return `${column} = ${reach(command === 'select' ? 'employees_seen' : 'employees_kept', grantee)}`
  }
  const step = /^(?:>(\w+)\.(\w+)|=(\w+)\.(\w+)>(\w+))(.*)$/.exec(rest)
  if (!step) throw new Error(`access.tsv: cannot read the path "${rest}"`)
  const [, parent, parentColumn, child, childKey, childColumn, further = ''] = step
  const alias = `t${depth}`
  const found = parent ? `${alias}.id = ${column}` : `${alias}.${childKey} = ${column}`
  const next = follow(`${alias}.${parentColumn ?? childColumn}`, further, grantee, command, depth + 1)
  return `exists (select from public.${parent ?? child} ${alias} where ${found} and ${next})`
}

/** What a row must meet for this group. Names are bare or begin with the table's, so they hold wherever it stands. */
function reachedBy(entry: AccessEntry, grantee: Grantee, command: Command): string {
  const { level, condition } = grantee
  const isOpen = OPEN.includes(entry.paths[0]!)
  const conditions = condition ? [`(${condition})`] : []
  if (level === 'operator') conditions.push('(select access.is_operator())')
  else if (level !== 'anon' && isOpen) conditions.push('(select access.caller()) is not null')
  else if (level !== 'anon') {
    const ending = level === 'report' ? '=report' : STAFF.includes(level) ? null : '=self'
    const paths = entry.paths.filter((path) =>
      ending ? path.endsWith(ending) : !/=(self|report)$/.test(path),
    )
    if (!paths.length) throw new Error(`access.tsv, ${entry.table}: no path leads to "${level}"`)
    const ways = paths.map((path) => {
      const [, column, branch, orNull, rest = ''] = /^(\w+)(?:&(\w+))?( or null)?(.*)$/.exec(path) ?? []
      const own = `${entry.table}.${column}`
      const way = follow(own, rest, grantee, command)
      if (orNull) return command === 'select' ? `(${own} is null or ${way})` : way
      if (!branch) return way
      const at = `${entry.table}.${branch}`
      if (WHOLE.includes(level) && rest === '') {
        const works = `${own} = ${reach('tenants', { ...grantee, level: 'member', permissions: [] })}`
        return `${works} and (${at} = ${reach('branches', grantee)} or ${at} is null and ${way})`
      }
      return `${way} and (${at} is null or ${at} = ${reach('branches', grantee)})`
    })
    conditions.push(ways.length > 1 ? `(${ways.map((way) => `(${way})`).join(' or ')})` : ways[0]!)
  }
  return conditions.join(' and ') || 'true'
}

/** Whether the operator's lists of all companies and branches already reach every row, so that he needs no rule. */
function coversOperator(entry: AccessEntry, relation: Relation, grantees: Grantee[]): boolean {
  const path = entry.paths[0]!
  const [, column, rest = ''] = /^(\w+)(?:&\w+)?(.*)$/.exec(path) ?? []
  return (
    grantees.some(({ level, condition }) => STAFF.includes(level) && !condition) &&
    (OPEN.includes(path) ||
      (['', '>branches.customer_id', '>accounting_books.customer_id'].includes(rest) &&
        relation.columns.some(({ name, nullable }) => name === column && !nullable)))
  )
}

const OPERATOR: Grantee = { level: 'operator', permissions: [], columns: null, withheld: [], condition: null }
const ADMINISTRATOR: Grantee = { ...OPERATOR, level: 'admin' }

const isWrittenByStaff = (entry: AccessEntry) =>
  !OPEN.includes(entry.paths[0]!) &&
  [...entry.insert, ...entry.update].some(({ level }) => STAFF.includes(level))

/** The operator may do everything, unless the list says what exactly. */
function withOperator(grantees: Grantee[]): Grantee[] {
  return grantees.some(({ level }) => level === 'operator') ? grantees : [...grantees, OPERATOR]
}

/**
 * What a row, under its table's name, must meet for the caller to change it. Null where pages write nothing: the server's
 * functions ask for themselves.
 */
export const changeRule = (entry: AccessEntry): string | null =>
  entry.update.length === 0
    ? null
    : withOperator(entry.update)
        .map((grantee) => reachedBy(entry, grantee, 'update'))
        .join(' or ')

function ruleFor(entry: AccessEntry, relation: Relation, command: Command): string {
  const all = entry[command]
  // Whoever is a manager is a member too: asking for both would only cost time.
  const openToMembers = all.some(({ level, condition }) => level === 'member' && !condition)
  const needed = all.filter(({ level }) => !openToMembers || level === 'member' || !STAFF.includes(level))
  return (coversOperator(entry, relation, needed) ? needed : withOperator(needed))
    .map((grantee) => reachedBy(entry, grantee, command))
    .join('\n    or ')
}

function policies(entry: AccessEntry, relation: Relation): string[] {
  const { table } = entry
  const rules = COMMANDS.map((command) => ruleFor(entry, relation, command))
  const sql = [`alter table public.${table} enable row level security;`]
  if (rules.every((rule) => rule === rules[0])) {
    return [...sql, `create policy access on public.${table} to authenticated using (${rules[0]});`]
  }
  for (const [at, command] of COMMANDS.entries()) {
    const check = command === 'insert' ? 'with check' : 'using'
    sql.push(
      `create policy access_${command} on public.${table} for ${command} to authenticated ${check} (${rules[at]});`,
    )
    // A rule of their own: they hold no rights on the tables that the others' rules look into.
    const anybody = entry[command].filter(({ level }) => level === 'anon')
    if (anybody.length) {
      const rule = anybody.map((grantee) => reachedBy(entry, grantee, command)).join(' or ')
      sql.push(
        `create policy anybody_${command} on public.${table} for ${command} to anon ${check} (${rule});`,
        `grant ${command} on public.${table} to anon;`,
      )
    }
  }
  return sql
}

/** Row rules can't tell which columns an update changes; a trigger that runs before all others can. */
function columnGuard(entry: AccessEntry, relation: Relation): string[] {
  if (!entry.update.some(({ columns, withheld }) => columns || withheld.length)) return []
  const { table } = entry
  const generated = relation.columns.filter((column) => column.generated).map(({ name }) => name)
  const ways = withOperator(entry.update).map((grantee) => {
    const columns = grantee.columns
      ? `_changed <@ ${list(grantee.columns)} and `
      : grantee.withheld.length
        ? `not _changed && ${list(grantee.withheld)} and `
        : ''
    const rule = reachedBy(entry, grantee, 'update')
    // As the same person before and after: a manager could else make a record that he fills in his own.
    return ['old', 'new']
      .map((row) => `exists (select from (select ${row}.*) ${table} where ${columns}${rule})`)
      .join(' and ')
  })
  return [
    `create function access.guard_${table}() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  _changed text[] := array(
    select n.key from jsonb_each(to_jsonb(new) - ${list(generated)}::text[]) n
    where n.value is distinct from to_jsonb(old) -> n.key);
begin
  if not (${ways.map((way) => `(${way})`).join('\n    or ')}) then
    raise exception 'permission denied for column % of table ${table}', array_to_string(_changed, ', ')
      using errcode = '42501';
  end if;
  return new;
end $$;`,
    // Procedures run with their owner's rights and may change what the caller may not.
    `create trigger _columns before update on public.${table} for each row
  when (current_user in ('anon', 'authenticated')) execute function access.guard_${table}();`,
  ]
}

function secretsOf({ select }: AccessEntry): string[] {
  return [...new Set(select.flatMap(({ withheld }) => withheld))]
}

/** Moves a table with secrets behind a view of its name. */
function veil(entry: AccessEntry, { columns }: Relation): string[] {
  const { table } = entry
  const secrets = secretsOf(entry)
  if (!secrets.length) return []
  const outputs = columns.map(({ name }) => {
    if (!secrets.includes(name)) return `${table}.${name}`
    const readers = withOperator(entry.select).filter(({ withheld }) => !withheld.includes(name))
    // The operator first: the lists by which the others are told apart hold everybody, to him.
    const ways = readers.toSorted((a, b) => Number(b.level === 'operator') - Number(a.level === 'operator'))
    const allowed = [
      `current_user not in ('anon', 'authenticated')`,
      ...ways.map((grantee) => reachedBy(entry, grantee, 'select')),
    ]
    return `case when ${allowed.join('\n      or ')} then ${table}.${name} end as ${name}`
  })
  const written = columns.filter(({ generated }) => !generated).map(({ name }) => name)
  // Only what the writer changed: a secret that he can't see comes back as null in both rows, and somebody else
  // may have changed another column since this row was read.
  const changes = written.map(
    (name) =>
      `${name} = case when new.${name} is distinct from old.${name} then new.${name} else t.${name} end`,
  )
  return [
    `alter table public.${table} set schema access;`,
    `create view public.${table} with (security_invoker = true) as select\n  ${outputs.join(',\n  ')}\nfrom access.${table};`,
    ...columns
      .filter(({ initial }) => initial !== null)
      .map(({ name, initial }) => `alter view public.${table} alter column ${name} set default ${initial};`),
    `create function access.write_${table}() returns trigger language plpgsql as $$
declare
  _id access.${table}.id%type;
begin
  if tg_op = 'INSERT' then
    insert into access.${table} (${written.join(', ')})
    values (${written.map((name) => `new.${name}`).join(', ')}) returning id into _id;
  else
    update access.${table} t set ${changes.join(', ')} where t.id = old.id returning t.id into _id;
    if not found then return null; end if;
  end if;
  select * into new from public.${table} where id = _id;
  return new;
end $$;`,
    `create trigger write instead of insert or update on public.${table} for each row execute function access.write_${table}();`,
    `grant select, insert, update, delete on public.${table} to authenticated, service_role;`,
  ]
}

/** A misspelt column would quietly leave the real one open. */
function checkNames(entry: AccessEntry, { isView, columns }: Relation) {
  if (isView !== (entry.paths[0] === 'view')) {
    throw new Error(
      `access.tsv: ${entry.table} ${isView ? 'is a view, so its path is "view"' : 'is no view'}`,
    )
  }
  const named = COMMANDS.flatMap((command) => entry[command]).flatMap((grantee) => [
    ...(grantee.columns ?? []),
    ...grantee.withheld,
  ])
  for (const name of [...named, ...(entry.backup?.withheld ?? []), ...(entry.backup?.kept ?? [])]) {
    if (!columns.some((column) => column.name === name))
      throw new Error(`access.tsv: ${entry.table} has no ${name}`)
  }
  if (!entry.select.some(({ withheld }) => withheld.length > 0)) return
  const grouped = [...entry.groups.values()].flat()
  const loose = columns.filter(({ name }) => !grouped.includes(name)).map(({ name }) => name)
  if (loose.length > 0) {
    throw new Error(
      `Some may not read all of ${entry.table}. Say in access/columnGroups.tsv who may read ${loose.join(', ')}.`,
    )
  }
}

/** The row rules, grants and veils for the tables of `public` as they stand in the database. */
export async function accessSql(sql: Sql, entries = readAccessList()): Promise<string> {
  const { rows: relations } = await sql.query<Relation>(CATALOGUE)
  const byName = new Map(entries.map((entry) => [entry.table, entry]))
  const guarded: string[] = []
  const veils: string[] = []
  for (const relation of relations) {
    const entry = byName.get(relation.name)
    if (!entry) throw new Error(`access.tsv says nothing about ${relation.name}`)
    checkNames(entry, relation)
    if (relation.isView) {
      // A view reads with the caller's own rights, so the rules of its tables hold.
      guarded.push(`alter view public.${relation.name} set (security_invoker = true);`)
    } else {
      guarded.push(
        ...policies(entry, relation),
        ...columnGuard(entry, relation),
        ...referenceGuard(entry, relation.references, byName),
        ...(isWrittenByStaff(entry)
          ? signatureGuard(entry, relation.references, reachedBy(entry, ADMINISTRATOR, 'update'))
          : []),
      )
      veils.push(...veil(entry, relation))
    }
  }
  return [
    'revoke all on all tables in schema public from anon, authenticated;',
    'grant select, insert, update, delete on all tables in schema public to authenticated;',
    ...guarded,
    ...veils,
  ].join('\n')
}
