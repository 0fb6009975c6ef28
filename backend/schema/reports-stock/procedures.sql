-- Without VAT, for that was never the shop's. The goods of a combo are lines of their own at no price.
create function internal.report_cogs_gp(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  with sold as (
    select
      product_id, case when product_id is null then product_name end as own_name, sum(quantity) as units, sum(net) as revenue,
      sum(cost) as cost
    from internal.sold_lines(_scope) group by 1, 2
  )
  select jsonb_agg(jsonb_build_object(
    'id', coalesce(product_id::text, own_name, ''), 'sku', sku, 'product', coalesce(name, own_name, 'Unknown product'),
    'units', units, 'revenue', revenue, 'cost', cost))
  from sold left join products on products.id = product_id
$$;

-- Goods that came in. A draft is no delivery yet, and one that was cancelled never was.
create function internal.deliveries(_scope internal.report_scope) returns setof grv_headers
language sql stable as $$
  select * from public.grv_headers
  where branch_id = any ((_scope).branch_ids) and status in ('received', 'posted')
    and internal.is_within(received_date, (_scope).first_day, (_scope).last_day)
$$;

create function internal.report_supplier_purchases(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(to_jsonb(bought) order by spend desc, supplier)
  from (
    select
      supplier_id as id, supplier.name as supplier, count(*) as deliveries, sum(lines) as lines, sum(quantity) as quantity,
      sum(charged + coalesce(freight_amount, 0)) as spend, internal.day_of(min(received_date)) as first,
      internal.day_of(max(received_date)) as last
    from internal.deliveries(_scope) as delivery
    left join fin_suppliers as supplier on supplier.id = supplier_id
    cross join lateral (
      select
        count(*) as lines, coalesce(sum(quantity_received), 0) as quantity,
        coalesce(sum(round(internal.charged_for(line), 2)), 0) as charged
      from grv_lines as line where grv_id = delivery.id) as goods
    group by supplier_id, supplier.name) as bought
$$;

-- At the prices of the very order that a delivery names. Without one, nothing was ordered at any price.
create function internal.report_grv_variance(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(jsonb_build_object(
    'id', line.id, 'grv', grv_number, 'supplier', supplier.name, 'product', coalesce(products.name, product_name),
    'ordered', coalesce(quantity_ordered, 0), 'received', coalesce(quantity_received, 0),
    'ordered_value', round(coalesce(quantity_ordered * ordered.unit_cost, 0), 2),
    'received_value', round(coalesce(internal.charged_for(line), 0), 2)
  ) order by received_date, grv_number, sort_order, line.id)
  from internal.deliveries(_scope) as delivery
  join grv_lines as line on grv_id = delivery.id
  left join fin_suppliers as supplier on supplier.id = supplier_id
  left join products on products.id = line.product_id
  left join lateral (
    select sum(quantity * unit_cost) / nullif(sum(quantity), 0) as unit_cost
    from purchase_order_items as item
    where item.purchase_order_id = delivery.purchase_order_id and item.product_id = line.product_id) as ordered on true
$$;

-- The last count of a branch that was posted.
create function internal.report_last_count(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(to_jsonb(count))
  from (
    select id, stocktake_number as number, coalesce(posted_at, completed_at) as at from stocktakes
    where branch_id = any ((_scope).branch_ids) and status = 'posted' and coalesce(posted_at, completed_at) is not null
    order by at desc limit 1) as count
$$;

-- What came and went since a posted count, or in the last days. The options name the one or the other.
--
-- After a count each product begins with what was counted of it, at the moment when somebody saw it: the shop sold on until
-- the count was posted.
create function internal.report_stock_movements(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  with since as (
    select
      count.id as count_id,
      coalesce(posted_at, completed_at, internal.start_of(internal.day_of(now()) + 1 - days)) as at,
      (select min(counted_at) from stocktake_items where stocktake_id = count.id) as first_counted_at
    from (select coalesce(((_scope).options ->> 'days')::integer, 30) as days) as asked
    left join stocktakes as count
      on count.id = ((_scope).options ->> 'count')::uuid and branch_id = any ((_scope).branch_ids) and status = 'posted'
  ), changed as (
    -- A sale that was voided, or a delivery that was cancelled, has moved nothing in the end.
    select moved.product_id, stock.quantity as on_hand, sum(moved.quantity) as quantity
    from since
    join stock_movements as moved
      on moved.branch_id = any ((_scope).branch_ids)
      -- News of a movement comes after it, or from a transaction that began a little earlier.
      and moved.created_at > least(at, first_counted_at) - interval '1 minute'
    left join stocktake_items as line on line.stocktake_id = count_id and line.product_id = moved.product_id
    left join branch_stock as stock on stock.branch_id = moved.branch_id and stock.product_id = moved.product_id
    where moved_at > coalesce(line.counted_at, at) and (moved.reference_id = count_id) is not true
      -- What moved before the branch kept stock of a product has never changed its quantity.
      and (balance_after is not null or stock.id is null)
    group by moved.product_id, stock.quantity, coalesce(moved.reference_id, moved.id)
    having sum(moved.quantity) <> 0
  )
  select jsonb_agg(to_jsonb(total))
  from (
    select
      product_id as id, name as product, on_hand, coalesce(sum(quantity) filter (where quantity > 0), 0) as came,
      coalesce(-sum(quantity) filter (where quantity < 0), 0) as went
    from changed join products on products.id = product_id
    group by 1, 2, 3) as total
$$;

-- Goods on the shelf that nobody has touched for so many days, at what they have cost. Among several branches, a product
-- that moves at one of them is not dead.
create function internal.report_slow_dead_stock(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  with stock as (
    select
      stock.id, branches.name as branch, sku, products.name as product, quantity,
      coalesce(average_cost, cost_excl, 0) as unit_cost, max(moved.at) over (partition by product_id) as last_moved_at
    from branch_stock as stock
    join branches on branches.id = branch_id
    join products on products.id = product_id
    left join lateral (
      select created_at as at from stock_movements
      where product_id = stock.product_id and branch_id = stock.branch_id and quantity <> 0
      order by created_at desc limit 1) as moved on true
    where branch_id = any ((_scope).branch_ids)
  )
  select jsonb_agg(jsonb_build_object(
    'id', id, 'branch', branch, 'sku', sku, 'product', product, 'quantity', quantity, 'unit_cost', unit_cost,
    'value', round(quantity * unit_cost, 2), 'idle_days', extract(day from now() - last_moved_at),
    'last_moved', internal.day_of(last_moved_at)
  ) order by quantity * unit_cost desc, product, branch)
  from stock
  where quantity > 0
    and (last_moved_at is null
      or last_moved_at <= now() - make_interval(days => coalesce(((_scope).options ->> 'days')::integer, 60)))
$$;

-- What the delivery platforms have sold and kept for themselves, to hold against their statements.
create function internal.report_platform_reconciliation(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(to_jsonb(ordered))
  from (
    select
      internal.day_of(created_at) as day, coalesce(nullif(trim(platform), ''), 'unknown') as platform, count(*) as orders,
      count(*) filter (where is_cancelled) as cancelled,
      coalesce(sum(order_total) filter (where not is_cancelled), 0) as gross,
      coalesce(sum(platform_commission) filter (where not is_cancelled), 0) as commission
    from platform_orders cross join lateral (select status in ('cancelled', 'denied') as is_cancelled) as state
    where branch_id = any ((_scope).branch_ids)
      and internal.is_within(created_at, (_scope).first_day, (_scope).last_day)
    group by 1, 2) as ordered
$$;

create function internal.report_platform_orders(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(to_jsonb(ordered))
  from (
    select
      platform, sum(orders) as orders, sum(cancelled) as cancelled, sum(gross) as gross, sum(commission) as commission
    from jsonb_to_recordset(internal.report_platform_reconciliation(_scope))
      as day (platform text, orders integer, cancelled integer, gross numeric, commission numeric)
    group by 1) as ordered
$$;

-- What was found to differ when stock was counted, by product and store.
create function internal.report_stock_variance(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(to_jsonb(found))
  from (
    select
      count.branch_id || ' ' || product_id as id, branches.name as branch, products.name as product, sum(system_qty) as expected,
      sum(counted_qty) as counted, sum(variance_value) as value
    from stocktakes as count
    join stocktake_items on stocktake_id = count.id
    join branches on branches.id = count.branch_id
    join products on products.id = product_id
    where count.branch_id = any ((_scope).branch_ids) and count.status = 'posted' and variance_qty <> 0
      and internal.day_of(posted_at) between (_scope).first_day and (_scope).last_day
    group by count.branch_id, product_id, branches.name, products.name
  ) as found
$$;
