import type { AccessEntry } from './list'
import type { Reference } from './references'

/** Columns that say who did something. Others name whom a row is about, which its writer chooses. */
const SIGNATURE = /_by$|^actor_|^(admin|manager)_user_id$/

/**
 * People write in their own name: waste, voids and counts are evidence against whoever stands there. Administrators
 * of the place correct it. Without a name a row accuses nobody.
 *
 * `administered` is what a row meets that lies where the caller is an administrator.
 */
export function signatureGuard(
  { table }: AccessEntry,
  references: Reference[],
  administered: string,
): string[] {
  const columns = references
    .filter(({ column, table: parent }) => parent === 'profiles' && SIGNATURE.test(column))
    .map(({ column }) => column)
  if (!columns.length) return []
  return [
    `create function access.guard_signatures_of_${table}() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  _forged text := (
    select string_agg(name, ', ')
    from (values
      ${columns.map((column) => `('${column}', new.${column}, old.${column})`).join(',\n      ')}
    ) as signed (name, person, before)
    where person <> access.caller() and person is distinct from before);
begin
  if _forged is not null and not exists (select from (select new.*) ${table} where ${administered}) then
    raise exception 'permission denied: % of this row in ${table} names somebody else', _forged
      using errcode = '42501';
  end if;
  return null;
end $$;`,
    `create trigger _signatures after insert or update of ${columns.join(', ')}
  on public.${table} for each row
  when (current_user in ('anon', 'authenticated')) execute function access.guard_signatures_of_${table}();`,
  ]
}
