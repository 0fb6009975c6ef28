import type { AccessEntry } from './list'

/** A column with the table whose `id` it holds. */
export interface Reference {
  column: string
  table: string
}

/** The steps from a row to the column with its company. */
const WAY = /^(\w+)(?:&\w+)?(?: or null)?((?:>\w+\.\w+)*)$/

/** The company of a row, as SQL; null where no company owns such rows. `start` finds a column of the row. */
export function companyOf(entry: AccessEntry, start: (column: string) => string): string | null {
  const [, first, steps = ''] = WAY.exec(entry.paths[0] ?? '') ?? []
  if (!first || ['public', 'platform', 'view'].includes(first)) return null
  return [...steps.matchAll(/>(\w+)\.(\w+)/g)].reduce(
    (found, [, parent, key]) => `(select ${key} from public.${parent} where id = ${found})`,
    start(first),
  )
}

/**
 * Keys look past the row rules: whoever knows the id of a neighbour's branch or product could name it in a row of
 * his own, and the triggers, which run with their owner's rights, would act on it. A transfer would empty the
 * neighbour's shelf. For the same reason a row stays on its side of a demonstration, where everybody may do more than at home.
 */
export function referenceGuard(
  entry: AccessEntry,
  references: Reference[],
  entries: Map<string, AccessEntry>,
): string[] {
  const { table, paths } = entry
  const writers = [...entry.insert, ...entry.update].filter(({ level }) => level !== 'operator')
  if (!writers.length) return []
  const first = /^\w+/.exec(paths[0]!)![0]
  // A company names its own demonstration.
  const own = table === 'customers' ? null : companyOf(entry, (column) => `new.${column}`)
  const named = references.flatMap(({ column, table: parent }) => {
    const owner = entries.get(parent)
    // People work for more than one company, and the operator's staff for none. The only path is the row rule's.
    if (!owner || parent === 'profiles' || (paths.length === 1 && column === first)) return []
    const company = companyOf(
      owner,
      (key) => `(select ${key} from public.${parent} where id = new.${column})`,
    )
    return company ? [{ column, company }] : []
  })
  const columns = named.map(({ column }) => column)
  if (own && entry.update.length) {
    named.push({ column: first, company: companyOf(entry, (column) => `old.${column}`)! })
  }
  if (!named.length) return []
  return [
    `create function access.guard_references_of_${table}() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  _foreign text := (
    select string_agg(distinct name, ', ')
    from (values
      ${named.map(({ column, company }) => `('${column}', ${company})`).join(',\n      ')}
    ) as named (name, company)
    where company <> all ((select ${own ? `access.tenants_beside(${own})` : 'access.tenants()'})::uuid[]));
begin
  if _foreign is not null then
    raise exception 'permission denied: % of this row in ${table} belongs to another company', _foreign
      using errcode = '42501';
  end if;
  return null;
end $$;`,
    `create trigger _references after ${columns.length ? 'insert or ' : ''}update of ${[...new Set([...columns, first])].join(', ')}
  on public.${table} for each row
  when (current_user in ('anon', 'authenticated')) execute function access.guard_references_of_${table}();`,
  ]
}
