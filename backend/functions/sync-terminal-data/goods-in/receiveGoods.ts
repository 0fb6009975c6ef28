import { z } from 'zod'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'
import { receiverOf } from './goodsIn'

const MOST_SERIALS = 2000

const captured = z.object({
  lineId: z.uuid(),
  serials: z.array(z.string().max(200)).max(MOST_SERIALS).nullish(),
  batchNumber: z.string().max(200).nullish(),
  expiry: z.iso.date().nullish(),
})

export interface Receipt {
  received: boolean
  /** Somebody was first. `isOwn`: this very request has landed before. */
  receivedBy?: string | null
  receivedAt?: string
  isOwn?: boolean
  /** Another voucher has the supplier's same number: most likely it is this delivery. */
  sameDelivery?: { number: string | null; reference: string; receivedAt: string }
}

/** Brings a delivery into the stock and the books, whole or not at all. */
export default terminalAction({
  openToStaff: true,
  fields: z.object({
    grvId: z.uuid(),
    staffId: z.uuid().nullish(),
    captured: z.array(captured),
    /** Somebody has looked: it is another delivery than that with the same number. */
    isAnother: z.boolean().nullish(),
  }),
  async run(call) {
    const { sql, place, fields } = call
    const person = await receiverOf(call, fields.staffId)
    const { rows } = await sql.query<{ receipt: Receipt }>(
      `select internal.receive_goods(id, $3, $4, $5) as receipt from grv_headers where id = $1 and branch_id = $2`,
      [fields.grvId, place.branchId, JSON.stringify(fields.captured), person, fields.isAnother ?? false],
    )
    if (!rows[0]) throw new Refusal('This voucher no longer exists.')
    return rows[0].receipt
  },
})
