/*
 * Seeds consents for three members of the demo company, then follows one of them through an app
 * profile, a wallet with a gift in it and a request for deletion. The patrons must be seeded
 * first, since their ids are used throughout.
 */
import type { Sql } from '../db/database'
import { DEMO_TENANT_ID } from './company'
import { SEEDED_PATRONS } from './patrons'
import { at, idOf, insertRows } from './rows'

const customer_id = DEMO_TENANT_ID

/** What members of the app agreed to, and one who wants to be forgotten while there is money in her wallet. */
export async function seedConsents(sql: Sql): Promise<void> {
  // `patron` is a position in `SEEDED_PATRONS`, and `days` counts backwards from now as a positive
  // number.
  const said = (patron: number, kind: string, is_given: boolean, days: number) => ({
    patron_id: SEEDED_PATRONS[patron]!.id,
    kind,
    is_given,
    version: '1.0',
    source: 'receipt_qr',
    created_at: at(-days, '12:10'),
  })
  // Patron 11 agrees to marketing 40 days ago and withdraws it 4 days ago. The withdrawal is a row
  // of its own and leaves the earlier one standing.
  await insertRows(sql, 'internal.member_consents', [
    ...[0, 2, 11].flatMap((patron) => [said(patron, 'terms', true, 40), said(patron, 'marketing', true, 40)]),
    said(11, 'marketing', false, 4),
  ])

  const leaving = SEEDED_PATRONS[11]!
  const profile = idOf('app profile', leaving.name)
  const wallet = idOf('wallet', leaving.name)
  const member_code = 'PAT-NANDI012'
  await insertRows(sql, 'patron_app_profiles', [
    {
      id: profile,
      customer_id,
      patron_id: leaving.id,
      full_name: leaving.name,
      member_code,
      phone: leaving.phone,
    },
  ])
  // The wallet hangs on the app profile, so its `patron_id` is the profile's id, not the patron's.
  await insertRows(sql, 'patron_wallets', [{ id: wallet, customer_id, patron_id: profile }])
  const gift = {
    amount: 45.99,
    transaction_type: 'admin_credit',
    reason: 'Welcome gift',
    idempotency_key: 'welcome',
  }
  // The empty metadata is given on purpose: a key missing from the JSON would become null in the
  // record.
  await sql.query(
    `select internal.move_wallet($1, jsonb_populate_record(null::patron_wallet_transactions, $2), '6600')`,
    [wallet, JSON.stringify({ ...gift, metadata: {} })],
  )
  // Asked for five minutes after the withdrawal of consent, and due 30 days later, from -4 to 26.
  await insertRows(sql, 'patron_deletion_requests', [
    {
      id: idOf('deletion request', leaving.name),
      customer_id,
      patron_id: leaving.id,
      member_code,
      requested_at: at(-4, '12:15'),
      estimated_completion_at: at(26, '12:15'),
    },
  ])
}
