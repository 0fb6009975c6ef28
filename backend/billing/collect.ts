import type { BackendContext } from '../context'
import type { Database } from '../db/database'
import { type Charge, type Gateway, gatewayOf } from './gateway'

type Setting = BackendContext['setting']

/** By then a payment page that was left open has been closed, and a charge that nobody knows of never arrived. */
const ASK_AFTER_MINUTES = 30

/**
 * Opens what falls due, and collects it: each bill is marked as asked for, and that is saved, before anybody is asked for
 * money. Two of these at once, or one that is killed, charge nobody twice.
 */
export async function collectSubscriptions(
  db: Database,
  setting: Setting,
  { now = new Date(), gateway = gatewayOf(setting) }: { now?: Date; gateway?: Gateway | null } = {},
): Promise<void> {
  const at = now.toISOString()
  const call = async <Result>(procedure: string, ...more: unknown[]) => {
    const places = more.map((_, place) => `$${place + 2}, `).join('')
    const { rows } = await db.query<{ result: Result }>(
      `select internal.${procedure}(${places}$1) as result`,
      [at, ...more],
    )
    return rows[0]!.result
  }
  while ((await call<number>('end_subscriptions')) > 0);
  while ((await call<number>('open_bills')) > 0);
  if (gateway) await settleQuestions(db, gateway, now, call)
  for (;;) {
    const bill = await call<Bill | null>('take_due_bill')
    if (!bill) return
    if (bill.means === 'card' || bill.means === 'debit order') await charge(bill as Charge, gateway, call)
  }
}

type Bill = { means: 'settled' | 'none' } | Charge
type Call = <Result>(procedure: string, ...more: unknown[]) => Promise<Result>

async function charge(bill: Charge, gateway: Gateway | null, call: Call): Promise<void> {
  if (!gateway) return call('note_unpaid', bill.reference, 'Collecting online is not set up on this server')
  try {
    const outcome = await gateway.charge(bill)
    if (outcome.state === 'paid') await call('settle_bill', bill.reference, 'paid', `Paid by ${bill.means}`)
    if (outcome.state === 'refused') await call('note_unpaid', bill.reference, outcome.reason ?? 'Refused')
  } catch (error) {
    // Money may have moved. The next rounds ask.
    console.error(`What became of the bill ${bill.reference} is not known yet:`, error)
  }
}

/** Asks what became of payments whose answer was lost, by the job or by a browser that was closed. */
async function settleQuestions(db: Database, gateway: Gateway, now: Date, call: Call): Promise<void> {
  const { rows } = await db.query<{ id: string; isOld: boolean }>(
    `select id, asked_at < $1::timestamptz - $2 * interval '1 minute' as "isOld" from subscription_billing_runs
     where asked_at is not null and status in ('pending', 'failed') and asked_at < $1 order by asked_at`,
    [now.toISOString(), ASK_AFTER_MINUTES],
  )
  for (const { id, isOld } of rows) {
    try {
      const { state, reason } = await gateway.find(id)
      if (state === 'paid') await call('settle_bill', id, 'paid', 'Paid online')
      else if (state === 'refused') await call('note_unpaid', id, reason ?? 'Refused')
      else if (isOld) await db.query('select internal.forget_question($1)', [id])
    } catch (error) {
      console.error(`The payment gateway did not say what became of ${id}:`, error)
      return
    }
  }
}
