import { Refusal } from '../../runtime/define'
import type { ActionCall } from '../action'

const RIGHT = 'edit_goods_received'

/**
 * Who receives goods: at a till somebody who has entered his code there and may, elsewhere whoever asks. What he receives
 * moves stock and owes money.
 */
export async function receiverOf(
  { sql, place, caller }: Pick<ActionCall<unknown>, 'sql' | 'place' | 'caller'>,
  staffId: string | null | undefined,
): Promise<string> {
  const { rows } = place.terminalId
    ? await sql.query<{ id: string }>('select $1::uuid as id where internal.may_allow($1, $2, $3, $4, $5)', [
        staffId ?? null,
        RIGHT,
        place.tenantId,
        place.branchId,
        place.terminalId,
      ])
    : await sql.query<{ id: string }>(
        `select $1::uuid as id where $2::uuid = any (access.branches('manager', array[$3]))`,
        [caller.userId, place.branchId, RIGHT],
      )
  if (!rows[0]) throw new Refusal('You have no right to receive goods at this branch.')
  return rows[0].id
}
