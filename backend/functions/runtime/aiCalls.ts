import type { FunctionCall } from './define'

/**
 * Whatever a service is paid for by the piece is noted here: companies read it on their subscription page, and the operator in
 * his bill. Without a company the caller's own is meant, and a call of the platform's own people belongs to none.
 */
export async function noteAiCall(
  { sql, caller, address }: Pick<FunctionCall<unknown>, 'sql' | 'caller' | 'address'>,
  feature: string,
  tenantId?: string | null,
): Promise<void> {
  await sql.query(
    `insert into subscription_usage_logs (metric, feature, tenant_id, user_id, caller_ip)
     values ('ai_call', $1, coalesce($2, internal.company_of($3)), (select id from profiles where id = $3), $4)`,
    [feature, tenantId || null, caller.userId, address],
  )
}
