-- What took something off the takings: discounts, orders that were voided, and what customers got back for their goods, with
-- who did it and why. Which sales count is said by `internal.counted_sales`.
create view sale_reductions with (security_invoker = true) as
  select
    sale.id, sale.id as sale_id, sale.branch_id, trading_date, sale.created_at, 'Discount' as kind, order_number,
    full_name as staff, discount_reason as reason, discount_amount + loyalty_discount_amount as amount, total_amount,
    profiles.id as staff_id, is_sandbox
  from sales as sale
  left join profiles on profiles.id = coalesce(waiter_id, user_id)
  where payment_status = 'completed' and order_status = 'completed' and not is_historical
    and discount_amount + loyalty_discount_amount <> 0
  union all
  select
    sale.id, sale.id, sale.branch_id, trading_date, sale.created_at, 'Void', order_number, full_name, void.reason, total_amount,
    total_amount, profiles.id, is_sandbox
  from sales as sale
  left join lateral (
    select reason, voided_by from voids where sale_id = sale.id order by created_at desc limit 1) as void on true
  left join profiles on profiles.id = coalesce(voided_by, waiter_id, user_id)
  -- An order whose last item was taken off or moved to another table is voided too.
  where payment_status = 'voided' and not is_historical and total_amount <> 0
  union all
  select
    -- The same sale may have given a discount.
    md5(back.id || ' refund')::uuid, back.id, back.branch_id, trading_date, back.created_at, 'Refund', order_number, full_name,
    refund.reason, amount, total_amount, profiles.id, is_sandbox
  from (
    -- Grouped by all that is asked for, or the whole history would be added up first.
    select
      sale.id, branch_id, trading_date, sale.created_at, order_number, total_amount, coalesce(waiter_id, user_id) as person_id,
      sale.is_sandbox,
      -sum(coalesce(net_amount + vat_amount, item.subtotal)) as amount
    from sales as sale join sale_items as item on sale_id = sale.id and item.subtotal < 0
    where payment_status = 'completed' and order_status = 'completed' and not sale.is_historical
    group by sale.id, branch_id, trading_date, sale.created_at, order_number, total_amount, 7, 8) as back
  left join lateral (
    select reason, refunded_by from refunds where paid_sale_id = back.id order by created_at desc limit 1) as refund on true
  left join profiles on profiles.id = coalesce(refunded_by, person_id)
  where amount <> 0;
