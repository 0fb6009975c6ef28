import { z } from 'zod'
import type { TerminalActionName } from '../../../src/terminal/proxy/actions'
import { isDatabaseError } from '../../db/database'
import { Refusal, serverFunction } from '../runtime/define'
import { placeOf, terminalAuth } from '../runtime/terminals'
import type { TerminalAction } from './action'
import { awardOfflineLoyalty } from './awardOfflineLoyalty'
import { chargePatronAccount } from './chargePatronAccount'
import { chargePatronWallet } from './chargePatronWallet'
import { checkRefundPermission } from './checkRefundPermission'
import { checkStaffPermission } from './checkStaffPermission'
import { fetchBestSellers } from './fetchBestSellers'
import { fetchPosCatalog } from './fetchPosCatalog'
import { fetchRowsByIds } from './fetchRowsByIds'
import { fetchTenantTable } from './fetchTenantTable'
import { generateNumbers } from './generateNumbers'
import { getPatronTerms } from './getPatronTerms'
import { getPatronWalletBalance } from './getPatronWalletBalance'
import { listBranchPrinters } from './listBranchPrinters'
import { lookupClients } from './lookupClients'
import { lookupPatrons } from './lookupPatrons'
import { lookupRefundVoucher } from './lookupRefundVoucher'
import { lookupWaiterByCode } from './lookupWaiterByCode'
import { moveOfflinePoints } from './moveOfflinePoints'
import { nextPrintJob } from './nextPrintJob'
import { notifyCashupConfirmation } from './notifyCashupConfirmation'
import { openTerminalFloat } from './openTerminalFloat'
import { pullCashupWindow } from './pullCashupWindow'
import { pullSalesDelta } from './pullSalesDelta'
import { queuePrintJob } from './queuePrintJob'
import { raiseAlertTicket } from './raiseAlertTicket'
import { recallHeldOrder } from './recallHeldOrder'
import { recordTradingDayOverride } from './recordTradingDayOverride'
import { redeemRefundVoucher } from './redeemRefundVoucher'
import { registerDrawerPayout } from './registerDrawerPayout'
import { registerPatron } from './registerPatron'
import { requeuePrintJob } from './requeuePrintJob'
import { staffAttendance } from './staffAttendance'
import { syncCashReconciliation } from './syncCashReconciliation'
import { syncHdcSessionEnd } from './syncHdcSessionEnd'
import { syncHdcSessionStart } from './syncHdcSessionStart'
import { syncHeldOrder } from './syncHeldOrder'
import { syncSale } from './syncSale'
import { syncSales } from './syncSales'
import { syncTerminalShiftClose } from './syncTerminalShiftClose'
import { writeTillAudit } from './writeTillAudit'

export const ACTIONS: { [Name in TerminalActionName]: TerminalAction<Name> } = {
  award_offline_loyalty: awardOfflineLoyalty,
  charge_patron_account: chargePatronAccount,
  charge_patron_wallet: chargePatronWallet,
  check_refund_permission: checkRefundPermission,
  check_staff_permission: checkStaffPermission,
  fetch_best_sellers: fetchBestSellers,
  fetch_pos_catalog: fetchPosCatalog,
  fetch_rows_by_ids: fetchRowsByIds,
  fetch_tenant_table: fetchTenantTable,
  generate_numbers: generateNumbers,
  get_patron_terms: getPatronTerms,
  get_patron_wallet_balance: getPatronWalletBalance,
  list_branch_printers: listBranchPrinters,
  lookup_clients: lookupClients,
  lookup_patrons: lookupPatrons,
  lookup_refund_voucher: lookupRefundVoucher,
  lookup_waiter_by_code: lookupWaiterByCode,
  move_offline_points: moveOfflinePoints,
  next_print_job: nextPrintJob,
  notify_cashup_confirmation: notifyCashupConfirmation,
  open_terminal_float: openTerminalFloat,
  pull_cashup_window: pullCashupWindow,
  pull_sales_delta: pullSalesDelta,
  queue_print_job: queuePrintJob,
  raise_alert_ticket: raiseAlertTicket,
  record_trading_day_override: recordTradingDayOverride,
  recall_held_order: recallHeldOrder,
  redeem_refund_voucher: redeemRefundVoucher,
  register_drawer_payout: registerDrawerPayout,
  register_patron: registerPatron,
  requeue_print_job: requeuePrintJob,
  staff_attendance: staffAttendance,
  sync_cash_reconciliation: syncCashReconciliation,
  sync_hdc_session_end: syncHdcSessionEnd,
  sync_hdc_session_start: syncHdcSessionStart,
  sync_held_order: syncHeldOrder,
  sync_sale: syncSale,
  sync_sales: syncSales,
  sync_terminal_shift_close: syncTerminalShiftClose,
  write_till_audit: writeTillAudit,
}

/**
 * What a terminal asks in its own name, for tills where nobody is signed in to the back office are the normal case.
 * The identity is checked here, once, before any action runs.
 */
export default serverFunction({
  access: 'anyone',
  input: z.looseObject({
    action: z.string(),
    branchId: z.uuid().nullish(),
    terminalAuth: terminalAuth.nullish(),
  }),
  async run({ input, ...call }) {
    const action = Object.hasOwn(ACTIONS, input.action) && ACTIONS[input.action as TerminalActionName]
    const place = await placeOf(call, input, action || undefined)
    if (!action) throw new Refusal(`Unknown action: ${input.action}`, { code: 'UNKNOWN_ACTION' })
    const fields = action.fields.safeParse(input)
    if (!fields.success) {
      const { path, message } = fields.error.issues[0]!
      throw new Refusal(`${path.join('.')}: ${message}`, { code: 'INVALID' })
    }
    try {
      const reply = await action.run({ ...call, place, fields: fields.data as never })
      return { ok: true, ...reply }
    } catch (error) {
      throw refusalOf(error)
    }
  },
})

/**
 * A request that the database's rules refuse would be refused for ever. As an error of the server it would look
 * like a lost connection, and the till would send it again and again.
 */
function refusalOf(error: unknown): unknown {
  const isRuling = isDatabaseError(error) && /^(22|23|P0001)/.test(error.code)
  return isRuling ? new Refusal(error.message, { code: error.code === '23505' ? '23505' : 'INVALID' }) : error
}
