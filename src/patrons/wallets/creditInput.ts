import { count } from '@/shared/officeText'

/** In rand, for one load. */
export const MAX_ADMIN_CREDIT = 10_000
export const CREDIT_REASON_MAX = 500
export const CREDIT_REFERENCE_MAX = 200

export interface CreditRequest {
  customerId: string
  profileId: string
  amount: number | string
  reason: string
  reference?: string
}

type CheckedCredit = { ok: true; amount: number } | { ok: false; error: string }

/** What credit is loaded by hand must look like. The first fault is the one that is told. */
export function validateAdminCreditInput({
  customerId,
  profileId,
  amount: given,
  reason,
  reference = '',
}: CreditRequest): CheckedCredit {
  const amount = typeof given === 'number' ? given : Number(given.trim())
  const cents = amount * 100
  const faults: [boolean, string][] = [
    [!customerId, 'Select a customer first.'],
    [!profileId, 'Select a loyalty member first.'],
    [reason.trim().length < 3, 'A reason of at least 3 characters is required.'],
    [reason.trim().length > CREDIT_REASON_MAX, `Reason may not exceed ${CREDIT_REASON_MAX} characters.`],
    [
      reference.trim().length > CREDIT_REFERENCE_MAX,
      `Reference may not exceed ${CREDIT_REFERENCE_MAX} characters.`,
    ],
    [!Number.isFinite(amount), 'Enter a valid amount.'],
    [amount <= 0, 'Amount must be greater than zero.'],
    [amount > MAX_ADMIN_CREDIT, `Amount may not exceed R${count(MAX_ADMIN_CREDIT)} per operation.`],
    [Math.abs(cents - Math.round(cents)) > 0.000001, 'Amount supports at most 2 decimals.'],
  ]
  const fault = faults.find(([isWrong]) => isWrong)
  return fault ? { ok: false, error: fault[1] } : { ok: true, amount: Math.round(cents) / 100 }
}

/** What makes two loads the same one: 12.5 and 12.50 are. */
function signatureOf(request: CreditRequest): string {
  const checked = validateAdminCreditInput(request)
  const amount = checked.ok ? checked.amount.toFixed(2) : String(request.amount).trim()
  const { customerId, profileId, reason, reference = '' } = request
  return [customerId, profileId, amount, reason.trim(), reference.trim()].join('|')
}

/**
 * The key under which a load is sent. It stays the same until the load has succeeded or something in it changes, so that
 * whoever presses again after a lost answer loads nothing twice.
 */
export function createCreditKeys() {
  let held = { signature: '', key: '' }
  return {
    keyFor(request: CreditRequest): string {
      const signature = signatureOf(request)
      if (!held.key || held.signature !== signature) {
        held = { signature, key: `admin-credit-${crypto.randomUUID()}` }
      }
      return held.key
    },
    forget() {
      held = { signature: '', key: '' }
    },
  }
}
