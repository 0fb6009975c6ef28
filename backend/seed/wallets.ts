import type { Sql } from '../db/database'
import { DEMO_TENANT_ID } from './company'
import { at, idOf, insertRows } from './rows'

const customer_id = DEMO_TENANT_ID
const member_code = 'PAT-ZINHLE01'

/** What the gateway's sandbox has heard of, and what a member wants to know about it. None of it has moved money. */
export async function seedWallets(sql: Sql): Promise<void> {
  const topup = (merchant_reference: string, amount: number, status: string, days: number) => ({
    id: idOf('top-up', merchant_reference),
    customer_id,
    merchant_reference,
    amount_cents: amount * 100,
    status,
    provider_mode: 'sandbox',
    created_at: at(-days, '17:20'),
  })
  await insertRows(sql, 'patron_wallet_topups', [
    topup('TOP-2041', 200, 'expired', 12),
    topup('TOP-2058', 150, 'failed', 5),
    topup('TOP-2063', 100, 'redirected', 1),
  ])
  await insertRows(sql, 'patron_support_tickets', [
    {
      customer_id,
      member_code,
      ticket_number: 'HELP-0012',
      subject: 'My top-up has not arrived',
      message: 'I wanted to load R150.\nThe bank says that it was declined, but I was sent an SMS.',
      category: 'wallet',
      topup_id: idOf('top-up', 'TOP-2058'),
      provider_status_code: 'DECLINED',
      app_version: '1.4.0',
      created_at: at(-5, '18:02'),
    },
    {
      customer_id,
      member_code,
      ticket_number: 'HELP-0009',
      subject: 'Can my daughter use my wallet?',
      message: 'She buys her lunch at the shop in Pretoria.',
      category: 'account',
      app_version: '1.4.0',
      status: 'waiting_customer',
      created_at: at(-9, '08:45'),
    },
  ])
}
