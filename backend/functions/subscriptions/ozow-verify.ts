import { z } from 'zod'
import { noteOutcome } from '../../billing/agreementPayments'
import { gatewayOf, type Outcome } from '../../billing/gateway'
import { serverFunction } from '../runtime/define'
import { OPERATORS } from './operators'

/** What became of a payment, by the gateway's word: the address with which a browser comes back could be typed by anybody. */
export default serverFunction({
  access: OPERATORS,
  input: z.object({
    transaction_reference: z.uuid(),
    /** The payer has left the payment page without paying. */
    was_cancelled: z.boolean().default(false),
  }),
  async ask({ input, read, setting }): Promise<Outcome | null> {
    const reference = input.transaction_reference
    const open = await read(
      `select from payment_transactions where transaction_reference = $1 and status <> 'complete'`,
      [reference],
    )
    const gateway = open.length > 0 && gatewayOf(setting)
    // Without an answer it stays pending, and is asked about later.
    return gateway ? gateway.find(reference).catch(() => null) : null
  },
  async run({ sql, input, answer }) {
    const { transaction_reference: reference, was_cancelled } = input
    const status = await noteOutcome(
      sql,
      reference,
      (answer as Outcome | null) ?? { state: 'none' },
      was_cancelled && answer ? 'cancelled' : 'pending',
    )
    return { status: status ?? 'unknown' }
  },
})
