/*
 * Looks at the drawer as the till's own device sees it. keepPayout writes a payout to the device's
 * cache as still pending; expectDrawer signs the till in, pulls its branch's sales and lets the
 * terminal's code work out the drawer, which must agree with the shift. The shift counts in cents,
 * the drawer in rands.
 */
import { expect } from 'vitest'
import { mirrorDrawerPayoutToCache } from '@/device/drawerPayouts'
import { pullSalesDelta } from '@/device/history/pullSalesHistory'
import type { DrawerPayout } from '@/device/queue/queueRecords'
import { readDrawer } from '@/terminal/cashup/drawer'
import { newDevice, signInTerminal } from '@/testing/device'
import type { Shift } from './cashiers'
import { rand } from './money'

// Runs once on import and not per till, which is why expectDrawer signs in the till of its shift
// each time before it reads.
newDevice()

/** A till writes down what leaves its drawer before it tells anybody. */
export const keepPayout = (payout: DrawerPayout): Promise<void> =>
  mirrorDrawerPayoutToCache({
    id: payout.p_client_payout_id!,
    client_payout_id: payout.p_client_payout_id!,
    branch_id: payout.p_branch_id,
    terminal_id: payout.p_terminal_id ?? null,
    trading_date: payout.p_trading_date,
    kind: payout.p_kind,
    amount: payout.p_amount,
    reason: payout.p_reason ?? null,
    reference: null,
    supplier_id: null,
    petty_cash_account_id: null,
    expense_account_id: null,
    banking_destination: null,
    banking_bag_number: null,
    created_at: payout.p_made_at!,
    pending: true,
  })

/** What the till itself says, before anybody counts. */
export async function expectDrawer(shift: Shift, cash: number): Promise<void> {
  const { till, sessionId, openedAt, float, day, card, paidOut } = shift
  const { branchId } = till.store
  signInTerminal({ ...till.identity, branchId, customerId: till.identity.customerId! })
  await pullSalesDelta(branchId)
  // The float is handed over in rands, like the sums expected below.
  const drawer = await readDrawer({
    ...{ id: sessionId, branchId, terminalId: till.terminalId, openedAt },
    ...{ openingFloat: rand(float), tradingDate: day },
  })
  expect(drawer, `${till.name} on ${day}`).toMatchObject({
    expected: { cash: rand(cash), card: rand(card) },
    drawerPayoutsTotal: rand(paidOut),
    txCount: shift.sales,
    tradingDate: day,
  })
}
