import { z } from 'zod'
import { terminalAction } from '../action'

export interface WebSlip {
  orderId: string
  /** The kitchen has the order already, or may have, and is to stop. */
  isCancelled: boolean
  /** Another till has claimed it before and said nothing since. */
  mayBeCopy: boolean
  number: string
  fulfilmentType: string | null
  customerName: string | null
  customerNote: string | null
  orderedAt: string
  items: { name: string; quantity: number; choices: string[]; kitchenStationId: string | null }[]
}

/**
 * Gives this till the next web order of which the kitchen must be told, and gives it to no other for a minute.
 * `confirm_web_slip` says that it was.
 */
export default terminalAction({
  fields: z.object({}),
  async run({ sql, place }): Promise<{ slip: WebSlip | null }> {
    const { rows } = await sql.query<{ slip: WebSlip | null }>('select internal.claim_web_slip($1) as slip', [
      place.branchId,
    ])
    return { slip: rows[0]!.slip }
  },
})
