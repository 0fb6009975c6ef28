import type { CentreCall } from './action'

interface TrailEntry {
  /** Such as "patron.viewed". */
  action: string
  entityType: string
  entityId?: string | null
  metadata?: Record<string, unknown>
}

/** Writes down who looked at a member, took names out or spoke to members, in the transaction of what he did. */
export async function noteInTrail(
  { sql, caller, scope }: Pick<CentreCall<unknown>, 'sql' | 'caller' | 'scope'>,
  { action, entityType, entityId, metadata }: TrailEntry,
): Promise<void> {
  await sql.query(
    `insert into internal.app_trail (customer_id, action_type, actor_id, entity_type, entity_id, metadata)
     values ($1, $2, $3, $4, $5, $6)`,
    [scope.customerId, action, caller.userId, entityType, entityId ?? null, JSON.stringify(metadata ?? {})],
  )
}
