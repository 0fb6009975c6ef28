-- Brings what a store is owed for a payment to what that has come to. Whoever changes a payment holds its sale, voucher or
-- order, so nobody adds the same difference beside him.
create function internal.note_redemption(
  _branch_id uuid, _kind text, _source_id uuid, _due numeric, _patron_id uuid, _reference text
) returns void
language sql set search_path = public as $$
  insert into internal.app_redemptions (customer_id, branch_id, kind, source_id, patron_id, reference, amount)
  select customer_id, id, _kind, _source_id, (select id from patrons where id = _patron_id), _reference, change
  from branches cross join lateral (
    select _due - coalesce(sum(amount), 0) as change from internal.app_redemptions where source_id = _source_id) as difference
  -- What is deleted with its store was still spent there.
  where id = _branch_id and deleting_since is null and change <> 0
$$;

-- An order that was paid in the app. Paid at the till, its store has the money. One that couldn't be put on the till counts once
-- its goods are gone.
create function internal.note_order_redemption(_order external_orders) returns void
language plpgsql set search_path = public as $$
begin
  perform internal.note_redemption(
    _order.branch_id, 'app_order', _order.id,
    coalesce(case
      when _order.tillora_sale_id is not null then internal.paid_by(_order.tillora_sale_id, 'paid_online')
      when _order.sale_handoff_status = 'blocked' and _order.state = 'collected' and _order.payment_state = 'paid'
        then _order.total
    end, 0),
    _order.patron_id, _order.order_number);
end $$;

-- What a sale has taken from a wallet, and what its order had brought in the app. Called whenever that has changed.
create function internal.note_redemptions(_sale sales, _tenant_id uuid) returns void
language plpgsql set search_path = public as $$
declare
  _taken numeric;
begin
  if _sale.is_sandbox or _sale.is_historical then return; end if;
  _taken := internal.taken_from_wallet(_sale.client_sale_id, _tenant_id);
  if _taken is not null then
    perform internal.note_redemption(
      _sale.branch_id, 'wallet', _sale.id, _taken, _sale.patron_id, coalesce(_sale.order_number, _sale.invoice_number));
  end if;
  perform internal.note_order_redemption(ordered)
  from external_orders as ordered where tillora_sale_id = _sale.id and source = 'customer_app';
end $$;

-- Whether a voucher holds what was in a wallet: its member got it by a link when he left, or it is what was left of such a one.
create function internal.holds_wallet_money(_voucher_id uuid) returns boolean
language sql stable set search_path = public as $$
  with recursive before as (
    select id, parent_voucher_id from refund_vouchers where id = _voucher_id
    union
    select parent.id, parent.parent_voucher_id
    from before join refund_vouchers as parent on parent.id = before.parent_voucher_id
  )
  select exists (select from before join internal.voucher_links on voucher_id = before.id)
$$;

-- What each store is owed of a period, by the fee that holds now. Stores without a payment are left out.
create function internal.settlement_by_store(
  _customer_id uuid, _branch_ids uuid[], _from timestamptz, _before timestamptz
) returns table (
  branch_id uuid, wallet_amount numeric, wallet_count integer, order_amount numeric, order_count integer, gross numeric,
  fee_percent_amount numeric, fee_fixed_amount numeric, fee_total numeric, net_payable numeric
)
language sql stable as $$
  with fee as (
    select coalesce(max(fee_percent), 0) as percent, coalesce(max(fee_fixed), 0) as fixed
    from internal.settlement_settings where customer_id = _customer_id
  ), store as (
    select
      branch_id,
      coalesce(sum(amount) filter (where kind = 'wallet'), 0) as wallet_amount,
      (count(*) filter (where kind = 'wallet' and amount > 0))::integer as wallet_count,
      coalesce(sum(amount) filter (where kind = 'app_order'), 0) as order_amount,
      (count(*) filter (where kind = 'app_order' and amount > 0))::integer as order_count,
      sum(amount) as gross
    from internal.app_redemptions
    where customer_id = _customer_id and occurred_at >= _from and occurred_at < _before
      and (_branch_ids is null or branch_id = any (_branch_ids))
    group by branch_id
  )
  select
    store.*, by_percent, by_payment, by_percent + by_payment, gross - by_percent - by_payment
  from store cross join fee cross join lateral (
    select round(gross * percent / 100, 2) as by_percent, (wallet_count + order_count) * fixed as by_payment) as fees
$$;
