import { type FunctionCall, Refusal } from '../runtime/define'

interface OwnSubscription {
  status: string
  cancellation_effective_date: string | null
}

/** A subscription that the caller may change. It is locked: two answers to one question would else both count. */
export async function ownSubscription(
  { sql, caller }: Pick<FunctionCall<unknown>, 'sql' | 'caller'>,
  id: string,
): Promise<OwnSubscription> {
  const { rows } = await sql.query<OwnSubscription>(
    `select status, cancellation_effective_date::text from tenant_subscriptions
     where id = $1 and ($2 or tenant_id = any (access.tenants('admin')))
     for update`,
    [id, caller.role === 'service_role'],
  )
  if (!rows[0]) throw new Refusal('You have no right to change this subscription.')
  if (rows[0].status === 'cancelled') throw new Refusal('This subscription has ended. Contact support.')
  return rows[0]
}
