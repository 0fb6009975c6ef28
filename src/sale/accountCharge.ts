import { roundCents } from '@/shared/money'
import { money } from '@/shared/officeText'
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
  ) {
    super(message)
  }
}

/** The backend checks the limit and moves the balance in the same step, so no other till comes between. */
export async function chargeAccountOnline(
  charge: AccountCharge,
  viaProxy: ChargeAccountViaProxy,
): Promise<void> {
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
  if (roundCents(account.balance + amount) <= limit) return
  const reason = account.kind === 'debtor' ? 'Charge exceeds credit limit' : 'Over credit limit'
  throw new ChargeError(`${reason} (${money(limit)})`, false)
}
