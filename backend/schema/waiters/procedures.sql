-- What waiters have sold, and what they are paid for it.

-- Tips that came in with the money of a card or an app, by the payment: the business owes them, on account 2330, until they
-- are paid out. All others are in the waiter's own hands.
create function internal.owed_tips(_sale sales) returns table (method text, amount numeric)
language sql stable set search_path = public as $$
  select given.method, tip
  from (
    select _sale.payment_method as method, _sale.tip_amount as tip where lower(_sale.payment_method) <> 'split'
    union all
    select payment_method, tip_amount from pos_payments
    where sale_id = _sale.id and lower(_sale.payment_method) = 'split') as given
  where tip <> 0 and internal.owes_tips(given.method)
$$;

-- The tips of each waiter by the trading day of their sales.
create function internal.report_waiter_tips(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(to_jsonb(summed) order by total desc, waiter_id)
  from (
    select
      tip.waiter_id, coalesce(nullif(trim(full_name), ''), 'Unknown') as name,
      coalesce(sum(tip.tip_amount - owed) filter (where not is_pooled), 0) as cash,
      coalesce(sum(owed) filter (where not is_pooled), 0) as card,
      coalesce(sum(tip.tip_amount) filter (where is_pooled), 0) as pooled,
      sum(tip.tip_amount) as total
    from internal.counted_sales((_scope).branch_ids, (_scope).first_day, (_scope).last_day) as sale
    join waiter_tips as tip on tip.sale_id = sale.id
    cross join lateral (
      select least(tip.tip_amount, coalesce(sum(amount), 0)) as owed from internal.owed_tips(sale)) as due
    left join profiles on profiles.id = tip.waiter_id
    group by 1, 2) as summed
$$;

-- The rows of the report on staff performance at one branch, the best first.
create function get_waiter_performance(p_branch_id uuid, p_start_date date, p_end_date date)
returns table (
  waiter_id uuid, waiter_name text, total_sales numeric, order_count integer, average_bill numeric, tables_served integer,
  total_tips numeric, void_count integer, discount_count integer, refund_count integer
)
language sql stable set search_path = public as $$
  select
    id, staff, revenue, orders, coalesce(round(revenue / nullif(orders, 0), 2), 0), tables, tips, voids, discounts, refunds
  from jsonb_to_recordset(run_report(
    'staff-performance', (select customer_id from branches where id = p_branch_id), p_start_date, p_end_date, p_branch_id)
    -> 'rows') as seller(
      id uuid, staff text, revenue numeric, orders integer, tables integer, tips numeric, voids integer, discounts integer,
      refunds integer)
  order by revenue desc, id
$$;
revoke execute on function get_waiter_performance from public, anon;

-- Settles what a waiter has earned, once, for the amounts that somebody saw. The money leaves by a drawer or with the wages,
-- and both book it as wages: the tips in it were owed already, and are no cost of the business.
create function pay_waiter_commission(_commission_id uuid, _commission_amount numeric, _tips_collected numeric) returns void
language plpgsql volatile security definer set search_path = public as $$
declare
  _paid waiter_commissions;
  _book_id uuid;
begin
  if not access.serves((select branch_id from waiter_commissions where id = _commission_id), 'manager') then
    raise exception 'permission denied for the commissions of this branch' using errcode = '42501';
  end if;
  update waiter_commissions set status = 'paid', paid_at = now()
  where id = _commission_id and status = 'pending'
    and (commission_amount, tips_collected) = (_commission_amount, _tips_collected)
  returning * into _paid;
  if not found then
    raise exception 'This commission has been paid out or changed meanwhile' using errcode = 'TL004';
  end if;
  select book_id into _book_id from branches where id = _paid.branch_id and not is_sandbox;
  if _book_id is null then return; end if;
  perform internal.write_journal(
    _book_id,
    jsonb_build_object(
      'branch_id', _paid.branch_id,
      'description', format('Tips of %s, %s to %s',
        coalesce((select full_name from profiles where id = _paid.user_id), 'a waiter'), _paid.period_start, _paid.period_end),
      'source_module', 'commission', 'source_type', 'commission', 'source_id', _paid.id, 'created_by', access.author()),
    jsonb_build_array(
      jsonb_build_object('account', '2330', 'amount', _paid.tips_collected),
      jsonb_build_object('account', '6100', 'amount', -_paid.tips_collected)));
end $$;
revoke execute on function pay_waiter_commission from public, anon;
