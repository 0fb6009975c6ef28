-- What suppliers still owe, line by line, of the orders that the caller sees. Like stock_list it names the schema in each
-- place and sets nothing, so that the planner looks into it.
create function outstanding_on_order()
returns table (
  id uuid, tenant_id uuid, branch_id uuid, po_number text, order_date date, supplier_name text, description text,
  quantity numeric, quantity_received numeric, outstanding numeric, value numeric,
  backorder_closed_at timestamptz, backorder_close_reason text
)
language sql stable as $$
  select
    line.id, purchase.tenant_id, purchase.branch_id, purchase.po_number, purchase.order_date, supplier.name, line.description,
    line.quantity, coalesce(line.quantity_received, 0), line.quantity - coalesce(line.quantity_received, 0),
    round((line.quantity - coalesce(line.quantity_received, 0)) * coalesce(line.unit_cost, 0), 2),
    line.backorder_closed_at, line.backorder_close_reason
  from public.purchase_orders purchase
  join public.purchase_order_items line on line.purchase_order_id = purchase.id
  left join public.fin_suppliers supplier on supplier.id = purchase.supplier_id
  where purchase.status <> 'cancelled'
    and line.quantity > coalesce(line.quantity_received, 0)
    -- Thirds of a pack leave a rest that is nothing.
    and line.quantity - coalesce(line.quantity_received, 0) > 0.0001
$$;
revoke execute on function outstanding_on_order from public, anon;

-- What a branch should order: so much that after `_cover_days` of sales, and the days until the supplier comes, the shelf
-- still holds its minimum. What is on order, or on its way from another branch, comes anyhow.
create function internal.needed_goods(_branch_id uuid, _lookback_days integer, _cover_days integer)
returns table (
  product_id uuid, on_hand numeric, coming numeric, min_level numeric, sold_a_day numeric, quantity numeric
)
language sql stable set search_path = public as $$
  with sold as (
    select product_id, greatest(-sum(quantity), 0) / _lookback_days as a_day
    from stock_movements
    where branch_id = _branch_id and reference_type in ('sale', 'refund') and not is_sandbox
      and created_at > now() - make_interval(days => _lookback_days)
    group by product_id
  ),
  coming as (
    select product_id, sum(quantity) as quantity
    from (
      select product_id, line.quantity - coalesce(quantity_received, 0) as quantity
      from purchase_orders join purchase_order_items as line on purchase_order_id = purchase_orders.id
      where branch_id = _branch_id and status not in ('received', 'cancelled') and backorder_closed_at is null
        and line.quantity > coalesce(quantity_received, 0)
      union all
      select product_id, quantity_sent
      from transfer_headers join transfer_lines on transfer_id = transfer_headers.id
      where to_branch_id = _branch_id and status = 'in_transit'
    ) as expected
    group by product_id
  ),
  shelf as (
    select
      -- Below zero somebody has yet to book a delivery.
      stock.product_id, greatest(stock.quantity, 0) as on_hand, coalesce(coming.quantity, 0) as coming,
      coalesce(stock.min_quantity, 0) as min_level, coalesce(a_day, 0) as a_day,
      coalesce(a_day, 0) * (_cover_days + coalesce(level.lead_days, 0)) + coalesce(stock.min_quantity, 0) as wanted,
      coalesce(nullif(level.max_level, 0), nullif(stock.max_quantity, 0)) as max_level, coalesce(level.reorder_qty, 0) as reorder_qty
    from branch_stock as stock
    join products on products.id = stock.product_id and is_active
    left join sold on sold.product_id = stock.product_id
    left join coming on coming.product_id = stock.product_id
    left join reorder_levels as level on level.branch_id = stock.branch_id and level.product_id = stock.product_id
    where stock.branch_id = _branch_id
      -- What the kitchen makes isn't bought.
      and not exists (select from recipe_items where recipe_items.product_id = stock.product_id)
  )
  select product_id, on_hand, coming, min_level, a_day, needed
  from shelf cross join lateral (
    select ceil(least(
      greatest(wanted - on_hand - coming, reorder_qty),
      case when max_level > min_level then max_level - on_hand - coming end
    )) as needed
  ) as purchase
  where wanted > on_hand + coming and needed > 0
$$;

-- Takes the place of what an earlier run suggested and nobody has answered. Returns how many products it suggests.
create function internal.suggest_purchase_orders(_branch_id uuid, _lookback_days integer, _cover_days integer) returns integer
language plpgsql set search_path = public as $$
declare
  _branch branches;
  _suggested integer;
begin
  -- Two people may run it at the same time.
  select * into _branch from branches where id = _branch_id for no key update;
  delete from purchase_order_suggestions where branch_id = _branch_id and status = 'pending';
  insert into purchase_order_suggestions (
    tenant_id, branch_id, product_id, supplier_id, current_stock, min_level, avg_daily_sales, suggested_qty, reason)
  select
    _branch.customer_id, _branch_id, needed.product_id,
    -- Who delivered it last, else who is named with the product.
    coalesce((
      select grv_headers.supplier_id from grv_lines join grv_headers on grv_headers.id = grv_id
      where grv_lines.product_id = needed.product_id and tenant_id = _branch.customer_id and status in ('received', 'posted')
        and grv_headers.supplier_id is not null and quantity_received > 0
      order by received_date desc limit 1
    ), (select supplier_id from products join fin_suppliers on fin_suppliers.id = supplier_id where products.id = needed.product_id)),
    on_hand, min_level, sold_a_day, quantity,
    concat_ws(', ',
      case
        when on_hand + coming = 0 then 'Sold out'
        when on_hand + coming <= min_level then 'Below its minimum'
        else format('%s in %s days', case when min_level > 0 then 'At its minimum' else 'Sold out' end,
          floor((on_hand + coming - min_level) / sold_a_day))
      end,
      case when coming > 0 then format('%s on the way', trim_scale(coming)) end)
  from internal.needed_goods(_branch_id, _lookback_days, _cover_days) as needed;
  get diagnostics _suggested = row_count;
  return _suggested;
end $$;
