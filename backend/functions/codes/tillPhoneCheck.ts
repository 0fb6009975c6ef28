import { z } from 'zod'
import type { FunctionCall } from '../runtime/define'
import { Refusal } from '../runtime/define'
import { placeOf, terminalAuth } from '../runtime/terminals'
import type { TillStaff } from '../sync-terminal-data/staffCode'

export const checkPurposeOf = (userId: string) => `phone check at the till of ${userId}`

/** Who is asked about, and the till that asks: on most of them nobody is signed in. */
export const checkRequest = z.object({
  user_id: z.uuid(),
  branchId: z.uuid().nullish(),
  terminalAuth: terminalAuth.nullish(),
})

/** Somebody whose code is taken at that till; strangers get no messages and no number. */
export async function staffAtTill(
  call: Pick<FunctionCall<z.infer<typeof checkRequest>>, 'sql' | 'caller' | 'input'>,
): Promise<Pick<TillStaff, 'id' | 'phone'>> {
  const { customerId, branchId } = await placeOf(call, call.input)
  const { rows } = await call.sql.query<Pick<TillStaff, 'id' | 'phone'>>(
    'select id, phone from internal.till_staff($1, $2) where id = $3',
    [customerId, branchId, call.input.user_id],
  )
  if (!rows[0]) throw new Refusal('This person does not work at this branch.')
  return rows[0]
}
