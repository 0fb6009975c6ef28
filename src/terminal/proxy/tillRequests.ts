import { answerOf, type ProxyAnswer } from '@/device/proxyAnswers'
import { getTerminalAuth } from '@/device/terminalAuth'
import {
  type ActionFields,
  type ActionName,
  type ActionReply,
  askAtTill,
  askForBranch,
} from '@/device/terminalProxy'
import type { AccountCharge } from '@/sale/accountCharge'
import type { WalletCharge } from '@/sale/chargeSale'
import { registerMemberOf } from '../queue/newMembers'

/*
 * What the till asks while a customer stands before it. It goes out in the terminal's name, also when an earlier
 * refusal keeps the page from asking by itself, and else in the name of whoever is signed in.
 */

/** Longer than anybody likes to wait, but money that may have moved must not be given up on lightly. */
const ANSWER_LIMIT_MS = 15_000

function ask<Name extends ActionName>(
  action: Name,
  branchId: string,
  fields: ActionFields<Name>,
  fallback: string,
): Promise<ActionReply<Name>> {
  return askAtTill(action, branchId, fields as never, { fallback, timeoutMs: ANSWER_LIMIT_MS })
}

/** The same where a refusal is an answer to show. */
const askForAnswer = <Name extends ActionName>(
  ...request: Parameters<typeof ask<Name>>
): Promise<ProxyAnswer<ActionReply<Name>>> => answerOf(ask(...request))

export const chargePatronAccountViaProxy = ({ branchId, ...charge }: AccountCharge) =>
  askForAnswer('charge_patron_account', branchId, charge, 'charge failed')

/** A charge that waited on the device, which may be signed out since, or another terminal of the company. */
export const chargeWaitingAccount = ({ branchId, ...charge }: AccountCharge) => {
  const terminalAuth = getTerminalAuth({ madeAt: {} })
  const options = { fallback: 'charge failed', timeoutMs: ANSWER_LIMIT_MS }
  return answerOf(
    askForBranch('charge_patron_account', terminalAuth?.branchId ?? branchId, terminalAuth, charge, options),
  )
}

export const chargePatronWalletViaProxy = ({ branchId, ...charge }: WalletCharge) =>
  askForAnswer('charge_patron_wallet', branchId, charge, 'wallet charge failed')

export const getPatronWalletViaProxy = (branchId: string, patronId: string) =>
  askForAnswer('get_patron_wallet_balance', branchId, { patronId }, 'wallet lookup failed')

export const lookupRefundVoucherViaProxy = (branchId: string, code: string) =>
  askForAnswer('lookup_refund_voucher', branchId, { code }, 'lookup failed')

/** The redemption's id is made before the first attempt: sent again it takes nothing more from the voucher. */
export const redeemRefundVoucherViaProxy = ({
  branchId,
  ...redemption
}: ActionFields<'redeem_refund_voucher'> & { branchId: string }) =>
  askForAnswer('redeem_refund_voucher', branchId, redemption, 'redeem failed')

/** Puts its money back, also when the redemption got no answer. */
export const giveBackVoucherViaProxy = ({
  branchId,
  ...redemption
}: ActionFields<'give_back_voucher'> & { branchId: string }) =>
  askForAnswer('give_back_voucher', branchId, redemption, 'The voucher could not be taken off')

export const moveOfflinePointsViaProxy = ({
  branchId,
  ...movement
}: ActionFields<'move_offline_points'> & { branchId: string }) =>
  askForAnswer('move_offline_points', branchId, movement, 'points not moved')

/** Throws when there is no telling. */
export const checkStaffPermissionViaProxy = async (branchId: string, userId: string, permission: string) =>
  (await ask('check_staff_permission', branchId, { userId, permission }, 'permission check failed')).allowed

/** Throws when the backend doesn't hold the whole sale afterwards: it then goes into the queue under its id. */
export const syncSaleViaProxy = async (branchId: string, item: ActionFields<'sync_sale'>['item']) =>
  ask('sync_sale', branchId, { item: await registerMemberOf(item) }, 'trusted terminal sale sync failed')
