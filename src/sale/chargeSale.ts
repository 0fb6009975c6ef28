/*
 * Takes the money for a sale paid on account or by app wallet; for other methods it does nothing
 * and gives null. Both ways work out the amount alike and send the charge while the cart is held,
 * under an id made from the sale id, so that a retry is the same charge. They part when no answer
 * comes: an account charge is queued on the device, while a wallet charge fails and leaves the
 * cart held. `isOpen` on a `ChargeError` carries that difference between refused and unknown.
 */
import { logTerminalActivity } from '@/core/activityLog/activityLog'
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'
import {
  type AccountCharge,
  type ChargeAccountViaProxy,
  ChargeError,
  chargeAccountOnline,
  checkCreditLimit,
  type ProxyAnswer,
} from './accountCharge'
import { CHARGE_MESSAGE, type ChargedTender } from './cart/cart'
import type { CartStore } from './cart/cartStore'
import { queueAccountCharge, queuedFor } from './offlineAccountCharges'
import type { SaleSnapshot, TillAppWallet } from './saleSnapshot'
import { dueNow } from './splitSale'
import { amountLeft, paidInWebShop } from './tender'

export interface WalletCharge {
  branchId: string
  patronId: string
  amount: number
  /** "wal_" and the client sale id. */
  clientChargeId: string
  saleClientId: string
  terminalId: string | null
}

interface WalletReply {
  authorizationId: string
  transactionId: string | null
  amount?: number
  newBalance: number
  authorizedAt: string
}

/** Kept until the two approval slips are printed. */
export interface WalletApproval {
  authorizationId: string
  transactionId: string | null
  amount: number
  balanceAfter: number
  memberName: string | null
  memberPhone: string | null
  authorizedAt: string
}

/**
 * What the caller lends for reaching the backend. The signed-in user is written down as the maker
 * of an account charge; a wallet charge doesn't carry one.
 */
export interface ChargeRoads {
  /** Who is signed in to the back office, if anybody. */
  signedInUserId: string | null
  chargePatronAccountViaProxy: ChargeAccountViaProxy
  chargePatronWalletViaProxy: (charge: WalletCharge) => Promise<ProxyAnswer<WalletReply>>
}

/**
 * A voucher and what was paid in the web shop count as paid already; a sale without a voucher
 * counts 0 for it.
 */
const amountToCharge = ({ cart, totals, split, voucherAmount }: SaleSnapshot) =>
  amountLeft(dueNow(totals, split), (voucherAmount ?? 0) + paidInWebShop(cart))

/**
 * Only a plain false means offline; where the browser doesn't say, the charge is tried.
 */
const isOnline = () => navigator.onLine !== false

type ChargedCart = Pick<CartStore, 'readCart' | 'setCharged'>

/**
 * Moves the money of a sale on account or by app wallet, before the sale is written. When it fails the cashier has
 * been told and the sale must stop.
 */
export async function chargeSale(
  method: string,
  snapshot: SaleSnapshot,
  wallet: TillAppWallet | null,
  cart: ChargedCart,
  roads: ChargeRoads,
): Promise<WalletApproval | null> {
  if (method === 'wallet') return chargeWallet(snapshot, wallet, cart, roads)
  if (method === 'account') await chargeAccount(snapshot, cart, roads)
  return null
}

/**
 * The cart is held as it is from the moment the charge leaves until it is refused: a charge that may have been made
 * belongs to these goods and to this sale id. What is refused before it leaves says nothing about an earlier attempt.
 */
async function holding<Result>(
  cart: ChargedCart,
  tender: ChargedTender,
  charging: () => Promise<Result>,
): Promise<Result> {
  const { chargedTender } = cart.readCart()
  // Set before the charge leaves, so that no goods can be added while it is on its way. Success
  // leaves it set.
  cart.setCharged(tender)
  try {
    return await charging()
  } catch (error) {
    // An error of another kind, such as full storage while queueing, proves no refusal, so the
    // hold stays.
    const isRefused = error instanceof ChargeError && !error.isOpen
    // A refusal settles only its own tender. If a wallet charge is still open and an account
    // charge is refused, the cart goes back to being held for the wallet; if the account was held
    // before, it is freed.
    if (isRefused) cart.setCharged(chargedTender === tender ? null : chargedTender)
    throw error
  }
}

async function chargeAccount(snapshot: SaleSnapshot, cart: ChargedCart, roads: ChargeRoads): Promise<void> {
  const { patronAccount: account, selectedPatron: patron, session, clientSaleId } = snapshot
  if (!account || !patron) return
  const charge: AccountCharge = {
    clientChargeId: `chg_${clientSaleId}`,
    saleClientId: clientSaleId,
    accountId: account.id,
    branchId: session.branch_id,
    amount: amountToCharge(snapshot),
    description: 'POS Sale — charged to account',
    createdBy: roads.signedInUserId,
  }
  try {
    // This charge itself is left out, or a retry would count it twice: with 900 owed and 60
    // queued, trying the 60 again checks 960 and not 1020.
    const waiting = queuedFor(account.id, charge.clientChargeId)
    checkCreditLimit({ ...account, balance: account.balance + waiting }, charge.amount)
    await holding(cart, 'account', async () => {
      // Offline, or without an answer, it goes on to the queue. A refusal is thrown from here and
      // so is never queued.
      if (isOnline() && (await isAnswered(charge, roads))) return
      // A charge that got no answer may stand already. Sent again under its id it still counts once.
      queueAccountCharge(charge, { patronId: patron.id, tenantId: session.customer_id })
      notify.warning('Account charge queued — will finalise when this terminal reconnects.')
    })
  } catch (error) {
    notify.error(`Failed to charge account: ${failureText(error)}`, { id: CHARGE_MESSAGE })
    throw error
  }
}

async function isAnswered(charge: AccountCharge, roads: ChargeRoads): Promise<boolean> {
  try {
    await chargeAccountOnline(charge, roads.chargePatronAccountViaProxy)
    return true
  } catch (error) {
    // Only an open charge becomes false; any other error goes up to the cashier.
    if (error instanceof ChargeError && error.isOpen) return false
    throw error
  }
}

async function chargeWallet(
  snapshot: SaleSnapshot,
  wallet: TillAppWallet | null,
  cart: ChargedCart,
  roads: ChargeRoads,
): Promise<WalletApproval> {
  const { selectedPatron: patron, session, clientSaleId } = snapshot
  // Refused before `holding`, so a hold from an earlier attempt that got no answer stays in place.
  // The same goes for a missing wallet or patron.
  if (!isOnline()) {
    notify.error('App wallet needs a connection', {
      id: CHARGE_MESSAGE,
      description: 'The wallet balance must be verified online before it can be tendered.',
    })
    throw new ChargeError('Wallet payment requires connectivity', false)
  }
  if (!wallet || !patron) {
    notify.error('No app wallet attached to this sale', { id: CHARGE_MESSAGE })
    throw new ChargeError('No wallet', false)
  }
  const amount = amountToCharge(snapshot)
  try {
    const answer = await holding(cart, 'wallet', async () => {
      const reply = await roads.chargePatronWalletViaProxy({
        branchId: session.branch_id,
        patronId: patron.id,
        amount,
        clientChargeId: `wal_${clientSaleId}`,
        saleClientId: clientSaleId,
        terminalId: session.terminal_id,
      })
      // A failed reply is a refusal unless it says outright that no answer came; that flag decides
      // whether the cart is freed.
      if (reply.ok) return reply
      throw new ChargeError(reply.error || 'Wallet payment declined', reply.unanswered === true)
    })
    const { authorizationId } = answer
    const approved = { clientSaleId, amount, authorizationId }
    logTerminalActivity('sale', 'App wallet payment approved', approved, 'success')
    // A reply with no amount, or 0, is taken to be for the sum asked. The wallet's own member
    // details go before the patron's.
    return {
      authorizationId,
      transactionId: answer.transactionId,
      amount: answer.amount || amount,
      balanceAfter: answer.newBalance,
      memberName: wallet.memberName ?? patron.name,
      memberPhone: wallet.memberPhone ?? patron.phone_number ?? null,
      authorizedAt: answer.authorizedAt,
    }
  } catch (error) {
    // Anything but a clear refusal tells the cashier to press again, which repeats the same charge
    // id.
    const isRefused = error instanceof ChargeError && !error.isOpen
    notify.error(`App wallet payment declined: ${failureText(error)}`, {
      id: CHARGE_MESSAGE,
      description: isRefused
        ? undefined
        : 'It may have gone through. Press Pay with APP again: it is charged once.',
    })
    throw error
  }
}
