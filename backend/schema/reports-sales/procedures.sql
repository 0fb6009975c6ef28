-- Each day, its tenders, and what was taken off its takings.
create function internal.report_monthly_overview(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  with paid as (
    select (row ->> 'day')::date as day, row from jsonb_array_elements(internal.report_tender_report(_scope)) as row
  ), sold as (
    select trading_date as day, sum(tax_amount) as vat, sum(discount_amount + loyalty_discount_amount) as discounts
    from internal.counted_sales((_scope).branch_ids, (_scope).first_day, (_scope).last_day) group by 1
  ), reduced as (
    select
      trading_date as day, coalesce(sum(amount) filter (where kind = 'Void'), 0) as voids,
      count(*) filter (where kind = 'Void') as voids_count, coalesce(sum(amount) filter (where kind = 'Refund'), 0) as refunds,
      count(*) filter (where kind = 'Refund') as refunds_count
    from sale_reductions
    where branch_id = any ((_scope).branch_ids) and trading_date between (_scope).first_day and (_scope).last_day
      and internal.counts_among(is_sandbox, (_scope).branch_ids)
      and kind <> 'Discount'
    group by 1
  )
  select jsonb_agg(
    jsonb_build_object('txns', 0, 'total', 0, 'vat', 0, 'discounts', 0, 'voids', 0, 'voids_count', 0, 'refunds', 0,
      'refunds_count', 0)
    || coalesce(row, '{}') || coalesce(to_jsonb(sold), '{}') || coalesce(to_jsonb(reduced), '{}') order by day)
  from paid full join reduced using (day) left join sold using (day)
$$;

-- What stays of each day's takings, for the end of a month.
create function internal.report_monthly_finance(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(to_jsonb(earned) order by day)
  from (
    select trading_date as day, sum(net + vat) as total, sum(vat) as vat, sum(net) as net, sum(cost) as cost
    from internal.sold_lines(_scope) group by 1) as earned
$$;

create function internal.report_payment_mix(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(to_jsonb(mix) order by amount desc)
  from (
    select
      -- The platforms settle each for itself.
      case internal.tender_group(method)
        when 'platform' then case when method ~* 'uber' then 'uber_eats' when method ~* 'mr_?d' then 'mr_d' else 'platform' end
        else internal.tender_group(method)
      end as method,
      count(*) as count, sum(amount) as amount, coalesce(sum(tip), 0) as tips
    from (
      select method, amount, tip from internal.sale_payments(_scope)) as paid
    group by 1) as mix
$$;

-- Discounts, voids and refunds, by what was said about them.
create function internal.report_dvr(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(to_jsonb(reduced) order by amount desc)
  from (
    select kind, coalesce(nullif(trim(reason), ''), 'No reason') as reason, count(*) as count, sum(amount) as amount
    from sale_reductions
    where branch_id = any ((_scope).branch_ids) and trading_date between (_scope).first_day and (_scope).last_day
      and internal.counts_among(is_sandbox, (_scope).branch_ids)
    group by 1, 2) as reduced
$$;

create function internal.report_refund_void_reasons(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(reduced) from jsonb_array_elements(internal.report_dvr(_scope)) as reduced
  where reduced ->> 'kind' <> 'Discount'
$$;

-- A combo's own line brings its price, and the goods that were chosen for it are units without one.
create function internal.report_sales_categories(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(to_jsonb(sold) order by revenue desc)
  from (
    select
      internal.category_of(products.category, combo_id is not null) as category,
      count(distinct sale_id) as orders, sum(quantity) as units, sum(net + vat) as revenue
    from internal.sold_lines(_scope) left join products on products.id = product_id
    group by 1) as sold
$$;

create function internal.report_product_performance(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  with sold as (
    select
      product_id, case when product_id is null then product_name end as own_name,
      -- A cola that came with a lunch is the same cola, unless nobody has said where it belongs.
      internal.category_of(products.category, combo_id is not null) as category,
      count(distinct sale_id) as orders, sum(quantity) as units, sum(net + vat) as revenue
    from internal.sold_lines(_scope) left join products on products.id = product_id
    group by 1, 2, 3
  ), named as (
    select
      coalesce(product_id::text, own_name, '') as id, sku, coalesce(name, own_name, 'Unknown product') as name, sold.category,
      orders, units, revenue
    from sold left join products on products.id = product_id
  )
  select jsonb_agg(to_jsonb(named) order by revenue desc) from named
  where (_scope).options ->> 'category' is null or category = (_scope).options ->> 'category'
$$;

create function internal.report_hourly_sales(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  with sold as (
    select created_at at time zone interval '2 hours' as at, total_amount as total
    from internal.counted_sales((_scope).branch_ids, (_scope).first_day, (_scope).last_day)
  ), hours as (
    select extract(hour from at)::integer as hour, extract(isodow from at)::integer as weekday, sum(total) as total
    from sold group by 1, 2
  )
  select jsonb_agg(jsonb_build_object('hour', internal.padded(hour, 2) || ':00', 'total', total) || days order by hour)
  from (
    select
      hour, sum(total) as total,
      jsonb_object_agg((array['mon', 'tue', 'wed', 'thu', 'fri', 'sat', 'sun'])[weekday], total) as days
    from hours group by 1) as hour
$$;

-- All parts of a day, also those in which nothing was sold.
create function internal.report_daypart(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  with sold as (
    select
      case
        when hour between 6 and 10 then 'breakfast'
        when hour between 11 and 14 then 'lunch'
        when hour between 15 and 17 then 'afternoon'
        when hour between 18 and 21 then 'dinner'
        else 'late'
      end as part,
      count(*) filter (where is_sale) as orders, sum(items) as items, sum(discount) as discount, sum(vat) as vat,
      sum(total) as total
    from (
      select
        extract(hour from created_at at time zone interval '2 hours') as hour, internal.sells(sale) as is_sale,
        (select count(*) from sale_items where sale_id = sale.id) as items,
        discount_amount + loyalty_discount_amount as discount, tax_amount as vat, total_amount as total
      from internal.counted_sales((_scope).branch_ids, (_scope).first_day, (_scope).last_day) as sale) as sale
    group by 1
  )
  select jsonb_agg(jsonb_build_object(
    'part', part, 'orders', coalesce(orders, 0), 'items', coalesce(items, 0), 'discount', coalesce(discount, 0),
    'vat', coalesce(vat, 0), 'total', coalesce(total, 0)) order by place)
  from unnest(array['breakfast', 'lunch', 'afternoon', 'dinner', 'late']) with ordinality as parts(part, place)
  left join sold using (part)
$$;

-- What people have sold in the hours that they were at work.
create function internal.report_sales_per_hour(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  with sold as (
    select coalesce(waiter_id, user_id) as id, count(*) filter (where internal.sells(sale)) as orders, sum(total_amount) as revenue
    from internal.counted_sales((_scope).branch_ids, (_scope).first_day, (_scope).last_day) as sale group by 1
  ), worked as (
    select user_id as id, sum(internal.hours_worked(shift)) as hours
    from staff_attendance as shift
    where branch_id = any ((_scope).branch_ids)
      and internal.is_within(clock_in, (_scope).first_day, (_scope).last_day)
    group by 1
  )
  select jsonb_agg(jsonb_build_object(
    'id', person.id, 'staff', coalesce(full_name, email, left(person.id::text, 8), '—'), 'hours', coalesce(hours, 0),
    'orders', coalesce(orders, 0), 'revenue', coalesce(revenue, 0)))
  from (select id from sold union select id from worked) as person
  left join sold on sold.id is not distinct from person.id
  left join worked on worked.id is not distinct from person.id
  left join profiles on profiles.id = person.id
  where orders > 0 or revenue <> 0 or hours > 0
$$;

-- The three rates always, and what sellers have taken who charge no VAT.
create function internal.report_vat_detail(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  with sold as (
    select coalesce(vat_code, 'none') as code, count(distinct sale_id) as orders, sum(net) as net, sum(vat) as vat
    from internal.sold_lines(_scope) group by 1
  )
  select jsonb_agg(jsonb_build_object(
    'code', code, 'orders', coalesce(orders, 0), 'net', coalesce(net, 0), 'vat', coalesce(vat, 0)) order by place)
  from unnest(array['STD', 'ZER', 'EXM', 'none']) with ordinality as rates(code, place)
  left join sold using (code)
  where code <> 'none' or orders > 0
$$;

create function internal.report_voucher_redemptions(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(jsonb_build_object(
    'id', redeemed.id, 'redeemed_at', redeemed.redeemed_at, 'code', coalesce(code, voucher_code),
    'type', coalesce(voucher_type, case when refund_voucher_id is not null then 'refund' end),
    'value', coalesce(value, original_amount, 0), 'discount', discount_amount, 'patron', coalesce(patrons.name, phone_number)
  ) order by redeemed.redeemed_at desc, redeemed.id)
  from voucher_redemptions as redeemed
  left join vouchers on vouchers.id = voucher_id
  left join refund_vouchers on refund_vouchers.id = refund_voucher_id
  left join patrons on patrons.id = patron_id
  where redeemed.branch_id = any ((_scope).branch_ids)
    and internal.is_within(redeemed.redeemed_at, (_scope).first_day, (_scope).last_day)
$$;

-- At the cost at which the goods went.
create function internal.report_wastage(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(jsonb_build_object(
    'id', wasted.id, 'day', internal.day_of(wasted.created_at), 'sku', sku, 'product', products.name, 'reason', reason,
    'quantity', wasted.quantity, 'value', round(wasted.quantity * coalesce(moved.unit_cost, wasted.unit_cost, 0), 2),
    'recorded_by', coalesce(full_name, profiles.email)) order by wasted.created_at desc, wasted.id)
  from wastage_logs as wasted
  left join products on products.id = product_id
  left join profiles on profiles.id = recorded_by
  left join lateral (
    select unit_cost from stock_movements
    where reference_type = 'stock_adjustment' and reference_id = wasted.id limit 1) as moved on true
  where wasted.branch_id = any ((_scope).branch_ids)
    and internal.is_within(wasted.created_at, (_scope).first_day, (_scope).last_day)
$$;

-- Which branches a list covers that is read row by row.
create function internal.report_branches(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(jsonb_build_object('id', id, 'name', name) order by name, id)
  from branches where id = any ((_scope).branch_ids)
$$;

-- Who has sold something, for the choice of whose sales to list.
create function internal.report_sellers(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(jsonb_build_object('id', id, 'name', coalesce(full_name, email, left(id::text, 8))) order by full_name, id)
  from profiles where id in (
    select distinct coalesce(waiter_id, user_id)
    from internal.counted_sales((_scope).branch_ids, (_scope).first_day, (_scope).last_day))
$$;

-- The sums of such a list, for the search, the branches, the person and the kind of receipt that it is narrowed to.
create function internal.report_sales_summary(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  with search as materialized (
    select '%' || regexp_replace(left(trim((_scope).options ->> 'search'), 200), '([\\%_])', '\\\1', 'g') || '%' as text
  ), found as (
    select
      id, trading_date, coalesce(order_type, '') as type, coalesce(payment_method, '') as method, tip_amount as tip,
      total_amount as total, tax_amount as vat, discount_amount + loyalty_discount_amount as discount
    from internal.counted_sales((_scope).branch_ids, (_scope).first_day, (_scope).last_day) as sale, search
    where (
        text is null or order_number ilike text or customer_name ilike text or notes ilike text
        or exists (select from profiles where profiles.id in (sale.user_id, sale.waiter_id) and full_name ilike text)
        or exists (select from branches where branches.id = sale.branch_id and branches.name ilike text))
      and ((_scope).options -> 'branches' is null or (_scope).options -> 'branches' ? branch_id::text)
      and ((_scope).options -> 'person' is null or (_scope).options ->> 'person' = coalesce(waiter_id, user_id)::text)
      and case (_scope).options ->> 'kind'
        when 'invoices' then total_amount >= 0 when 'credits' then total_amount < 0 when 'tips' then tip_amount <> 0
        else true end
  ), paid as (
    select
      trading_date, type, method, tip, total, vat, discount,
      case when lower(method) = 'split' then (
        select sum(amount) from pos_payments where sale_id = found.id and internal.tender_of(payment_method) = 'cash')
        when internal.tender_of(method) = 'cash' then total end as cash,
      case when lower(method) = 'split' then (
        select sum(amount) from pos_payments where sale_id = found.id and internal.tender_of(payment_method) = 'card')
        when internal.tender_of(method) = 'card' then total end as card
    from found
  ), sums as (
    select
      trading_date as day, type, method, count(*) as receipts, count(*) filter (where total < 0) as credits,
      coalesce(-sum(total) filter (where total < 0), 0) as credited, sum(discount) as discount,
      sum(vat) as vat, count(*) filter (where tip <> 0) as tips, sum(tip) as tip, coalesce(sum(cash), 0) as cash,
      coalesce(sum(card), 0) as card, sum(total) as total
    from paid group by 1, 2, 3
  )
  select jsonb_agg(to_jsonb(sums) order by day, total desc) from sums
$$;
