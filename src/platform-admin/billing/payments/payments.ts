import { backendClient } from '@/core/backendClient'
import { callServerFunction } from '@/core/serverFunctions'
import { updateExpected } from '@/core/writes'
import type { RowSource } from '@/ui/dataTable/backendRows'

/** A payment for an agreement, from the day on which somebody went to pay it. */
export interface Payment {
  id: string
  created_at: string
  client: string | null
  plan: string | null
  transaction_reference: string | null
  amount: number
  bank_name: string | null
  status: string
}

export const payments = (() =>
  backendClient
    .from('online_payments')
    .select(
      'id, created_at, client, plan, transaction_reference, amount, bank_name, status',
    )) as unknown as RowSource<Payment>

/** An automatic charge that has failed, and that nobody has seen to. */
export interface FailedCharge {
  id: string
  client: string | null
  amount: number
  failed_at: string
  reason: string | null
  retry_count: number
}

export const failedCharges = (() =>
  backendClient
    .from('open_failed_charges')
    .select('id, client, amount, failed_at, reason, retry_count')) as unknown as RowSource<FailedCharge>

/** Ends its further tries, and pays nothing. */
export const resolveCharge = ({ id }: Pick<FailedCharge, 'id'>) =>
  updateExpected(
    'subscription_failed_charges',
    id,
    { resolved_at: null },
    { resolved_at: new Date().toISOString() },
  )

export const readPaymentForm = (subscriptionId: string) =>
  callServerFunction('ozow-create-payment', { subscription_id: subscriptionId })

/**
 * What became of a payment whose payer is back. The word in the address could be typed by anybody, so the backend is asked.
 * Null where the address says nothing.
 */
export async function outcomeOf(word: string, reference: string | null): Promise<string | null> {
  const wasCancelled = word === 'cancel' || word === 'cancelled'
  if (word === 'error') return 'error'
  if (!wasCancelled && word !== 'success') return null
  if (!reference) return wasCancelled ? 'cancelled' : null
  const { status } = await callServerFunction('ozow-verify', {
    transaction_reference: reference,
    was_cancelled: wasCancelled,
  })
  return status
}
