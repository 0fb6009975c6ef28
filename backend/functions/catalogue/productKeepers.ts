import { type FunctionCall, Refusal } from '../runtime/define'

/** Whoever may change no product has no use for a reader or a painter that somebody pays for by the piece. */
export async function mustKeepProducts(
  { sql, caller }: Pick<FunctionCall<unknown>, 'sql' | 'caller'>,
  tenantId: string | null | undefined,
): Promise<void> {
  if (caller.role === 'service_role') return
  const { rows } = await sql.query<{ keeps: boolean }>(
    `select case when $1::uuid is null then tenants <> '{}' else $1 = any (tenants) end as keeps
     from access.tenants('manager', '{manage_products}') tenants`,
    [tenantId ?? null],
  )
  if (!rows[0]?.keeps) throw new Refusal('You have no right to change products.')
}
