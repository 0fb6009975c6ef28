/*
 * Derives wallet payments and app orders from sales that are already in the database, so sales,
 * branches, members' profiles and wallets must be seeded before it. It runs as one script whose
 * order matters.
 */
import type { Sql } from '../db/database'
import { DEMO_TENANT_ID } from './company'

/** What members have paid by wallet or in the app for the sales that stand. Head office owes it to its stores. */
export async function seedAppPayments(sql: Sql): Promise<void> {
  // A payment takes money out of the wallet, hence the negative amount, and the wallet belongs to
  // the app profile, not directly to the patron. Plus binds tighter than `||`, so the first order
  // is APP-1001. Redemptions are dated back to their sale last: their source is either the sale
  // itself or an app order, which leads to the sale through `tillora_sale_id`, so the orders must
  // exist by then.
  await sql.exec(`
    insert into patron_wallet_transactions (wallet_id, amount, transaction_type, reason, idempotency_key, metadata, created_at)
    select
      wallet.id, -total_amount, 'purchase', 'Paid at the till', 'wal_' || client_sale_id,
      jsonb_build_object('branch_id', sales.branch_id, 'terminal_id', terminal_id, 'client_sale_id', client_sale_id),
      sales.created_at
    from sales
    join patron_app_profiles as profile on profile.patron_id = sales.patron_id
    join patron_wallets as wallet on wallet.patron_id = profile.id
    where payment_method = 'wallet';

    insert into external_orders (
      customer_id, branch_id, patron_id, source, order_number, state, fulfilment_type, payment_state, total,
      customer_display_name, promised_at, received_at, created_at, sale_handoff_status, tillora_sale_id)
    select
      customer_id, branch_id, patron_id, 'customer_app', 'APP-' || 1000 + row_number() over (order by sales.created_at),
      'collected', 'collection', 'paid', total_amount, customer_name, sales.created_at + interval '25 minutes',
      sales.created_at, sales.created_at, 'linked', sales.id
    from sales join branches on branches.id = branch_id
    where payment_method = 'paid_online';

    select internal.note_redemptions(sales, customer_id)
    from sales join branches on branches.id = branch_id where payment_method = 'wallet';
    update internal.app_redemptions as paid set occurred_at = sales.created_at
    from sales
    where sales.id = source_id or sales.id = (select tillora_sale_id from external_orders where id = source_id);

    insert into internal.settlement_settings (customer_id, fee_percent, fee_fixed) values ('${DEMO_TENANT_ID}', 2.5, 1);
  `)
}
