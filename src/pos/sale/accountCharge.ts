import { backendClient } from '@/core/backendClient'
import { formatMoney, roundCents } from '@/shared/money'
import { withTimeout } from '@/shared/withTimeout'
import type { TillPatronAccount } from './saleSnapshot'

/** A patron's account, charged for one sale. Repeated under the same id it stands once. */
export interface AccountCharge {
  /** "chg_" and the client sale id. */
  clientChargeId: string
  saleClientId: string
  /** Of a debtor "fc:" and his id. */
  accountId: string
  branchId: string
  amount: number
  description: string
  /** Whoever is signed in to the back office; tills without anybody charge in the terminal's name. */
  createdBy: string | null
}

/** How the terminal's own function answers for a charge. */
export type ProxyAnswer<Reply> =
  | ({ ok: true } & Reply)
  | {
      ok: false
      error?: string
      /** No answer came: the charge may have been made all the same. */
      unanswered?: boolean
    }

export type ChargeAccountViaProxy = (charge: AccountCharge) => Promise<ProxyAnswer<object>>

export class ChargeError extends Error {
  override readonly name = 'ChargeError'

  constructor(
    message: string,
    /** Whether the money may have moved. The sale must then keep its id, or the patron pays twice. */
    readonly isOpen: boolean,
    /** Of a refusal by the database. */
    readonly code = '',
  ) {
    super(message)
  }
}

const CHARGE_LIMIT_MS = 3500
const DUPLICATE = '23505'

/** The backend checks the limit and moves the balance in the same step, so no other till comes between. */
async function insertCharge(charge: AccountCharge): Promise<void> {
  const writing = backendClient.from('patron_account_transactions').insert({
    account_id: charge.accountId,
    transaction_type: 'charge',
    amount: charge.amount,
    reference: charge.clientChargeId,
    description: charge.description,
    created_by: charge.createdBy,
  })
  const { error } = await withTimeout(writing, CHARGE_LIMIT_MS, 'patron account charge').catch((error) => {
    throw new ChargeError((error as Error).message, true)
  })
  // A reply of the database has a code; without one the request was lost, on the way there or back.
  if (error && error.code !== DUPLICATE) throw new ChargeError(error.message, !error.code, error.code)
}

/** No rights in this branch, or a session that has run out. */
const isIdentityRefused = (error: unknown) =>
  error instanceof ChargeError && /^(42501|PGRST30\d)$/.test(error.code)

/** Charges as the person who is signed in to the back office; where he can't or there is nobody, as the terminal. */
export async function chargeAccountOnline(
  charge: AccountCharge,
  isSignedIn: boolean,
  viaProxy: ChargeAccountViaProxy,
): Promise<void> {
  // A debtor's invoices are the server's own to write.
  if (isSignedIn && !charge.accountId.startsWith('fc:')) {
    try {
      return await insertCharge(charge)
    } catch (error) {
      if (!isIdentityRefused(error)) throw error
    }
  }
  const answer = await viaProxy(charge)
  if (!answer.ok)
    throw new ChargeError(answer.error || 'Failed to charge account', answer.unanswered === true)
}

/** For what no server can check in time: everybody while there is no network. */
export function checkCreditLimit(
  account: Pick<TillPatronAccount, 'balance' | 'credit_limit' | 'kind'>,
  amount: number,
): void {
  const limit = account.credit_limit || 0
  if (limit <= 0 || roundCents(account.balance + amount) <= limit) return
  const reason = account.kind === 'debtor' ? 'Charge exceeds credit limit' : 'Over credit limit'
  throw new ChargeError(`${reason} (${formatMoney(limit)})`, false)
}
