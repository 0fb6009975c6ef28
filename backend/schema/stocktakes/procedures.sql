-- Who may end a count: posting it moves stock, and cancelling throws somebody's work away.
create function internal.count_to_end(_id uuid) returns stocktakes
language plpgsql set search_path = public as $$
declare
  _count stocktakes;
begin
  select * into _count from stocktakes where id = _id for no key update;
  if not found or not _count.branch_id = any (access.branches('manager', '{process_stocktake}')) then
    raise exception 'permission denied for this count' using errcode = '42501';
  end if;
  return _count;
end $$;

-- A branch's own choice, else its company's.
create function internal.has_option(_tenant_id uuid, _branch_id uuid, _key text, _default boolean) returns boolean
language sql stable set search_path = public as $$
  select coalesce((
    select enabled from company_options
    where tenant_id = _tenant_id and option_key = _key and (branch_id = _branch_id or branch_id is null)
    order by branch_id is null
    limit 1), _default)
$$;

create function internal.note_differences(_id uuid) returns void language sql set search_path = public as $$
  update stocktake_items set
    variance_qty = counted_qty - system_qty,
    variance_value = round((counted_qty - system_qty) * coalesce(cost_price, 0), 2)
  where stocktake_id = _id and counted_qty is not null and variance_qty is distinct from counted_qty - system_qty
$$;

-- Books what was found. Each line is measured anew against what the system had at the moment of its count, so that what was
-- sold since stays sold.
create function post_stocktake(p_stocktake_id uuid, p_user_id uuid default null, p_uncounted_decision text default 'block')
returns jsonb
language plpgsql volatile security definer set search_path = public as $$
declare
  _count constant stocktakes := internal.count_to_end(p_stocktake_id);
  _me constant uuid := access.caller();
  _line stocktake_items;
  _at timestamptz;
  _expected numeric;
  _posted integer := 0;
  _total numeric;
begin
  if _count.status = 'posted' then
    return jsonb_build_object(
      'already_posted', true, 'total_variance', _count.total_variance_value, 'adjustments', (
        select count(*) from stocktake_items where stocktake_id = _count.id and variance_qty <> 0));
  elsif _count.status = 'cancelled' then
    return jsonb_build_object('error', 'This stocktake was cancelled');
  elsif p_uncounted_decision not in ('zero', 'exclude') and exists (
    select from stocktake_items where stocktake_id = _count.id and counted_qty is null
  ) then
    return jsonb_build_object('error', 'Some items are not counted yet. Decide what becomes of them first.');
  elsif internal.has_option(_count.tenant_id, _count.branch_id, 'stock.count_approval', false) and (
    _count.counted_by = _me or exists (
      select from stocktake_items where stocktake_id = _count.id and counted_by = _me and counted_qty is not null)
  ) then
    return jsonb_build_object('error', 'A second authorised user must post this stocktake. You cannot approve your own count.');
  end if;

  perform set_config('tillora.posting_count', 'yes', true);
  -- Whoever sells waits for the goods that are locked below: what needs no lock comes first.
  perform internal.note_differences(_count.id);
  -- In the order in which sales take their goods, or tills and count wait for each other for ever.
  for _line in
    select * from stocktake_items
    where stocktake_id = _count.id and (counted_qty is not null or p_uncounted_decision = 'zero')
    order by product_id
  loop
    perform from branch_stock where branch_id = _count.branch_id and product_id = _line.product_id for no key update;
    _at := coalesce(_line.counted_at, case when _line.counted_qty is null then clock_timestamp() else _count.started_at end);
    _expected := internal.on_hand_at(_count.branch_id, _line.product_id, _at);
    if _line.counted_at is null or _expected is distinct from _line.system_qty then
      _line.counted_qty := coalesce(_line.counted_qty, 0);
      update stocktake_items set counted_qty = _line.counted_qty, counted_at = _at, system_qty = _expected
      where id = _line.id;
    end if;
    if _line.counted_qty <> _expected then
      perform internal.move_stock(
        _count.branch_id, _line.product_id, _line.counted_qty - _expected, 'stocktake', 'stocktake', _count.id,
        p_created_by => _me, p_moved_at => _line.counted_at);
      _posted := _posted + 1;
    end if;
  end loop;
  perform internal.note_differences(_count.id);
  update branch_stock as stock set counted_at = greatest(stock.counted_at, line.counted_at)
  from stocktake_items as line
  where line.stocktake_id = _count.id and line.counted_qty is not null
    and stock.branch_id = _count.branch_id and stock.product_id = line.product_id;
  perform set_config('tillora.posting_count', '', true);

  select coalesce(sum(variance_value), 0) into _total from stocktake_items where stocktake_id = _count.id;
  update stocktakes set
    status = 'posted', posted_at = clock_timestamp(), completed_at = coalesce(completed_at, now()), approved_by = _me,
    total_variance_value = _total
  where id = _count.id;
  insert into stocktake_events (tenant_id, branch_id, stocktake_id, event_type, actor_id, details)
  values (_count.tenant_id, _count.branch_id, _count.id, 'posted', _me,
    jsonb_build_object('adjustments', _posted, 'total_variance', _total, 'uncounted', p_uncounted_decision));
  return jsonb_build_object('adjustments', _posted, 'total_variance', _total, 'already_posted', false);
end $$;
revoke execute on function post_stocktake from public, anon;

-- Closes a count without moving any stock.
create function cancel_stocktake(p_stocktake_id uuid, p_user_id uuid default null, p_reason text default null) returns jsonb
language plpgsql volatile security definer set search_path = public as $$
declare
  _count constant stocktakes := internal.count_to_end(p_stocktake_id);
  _reason constant text := trim(coalesce(p_reason, ''));
begin
  if length(_reason) < 3 then
    return jsonb_build_object('error', 'Say why the stocktake is cancelled');
  elsif _count.status = 'posted' then
    return jsonb_build_object('error', 'This stocktake is posted already');
  end if;
  if _count.status <> 'cancelled' then
    update stocktakes set status = 'cancelled' where id = _count.id;
    insert into stocktake_events (tenant_id, branch_id, stocktake_id, event_type, actor_id, details)
    values (_count.tenant_id, _count.branch_id, _count.id, 'cancelled', access.caller(), jsonb_build_object('reason', _reason));
  end if;
  return '{}';
end $$;
revoke execute on function cancel_stocktake from public, anon;

-- What has moved since the count began of products that nobody has counted yet. What was counted keeps its own moment.
create function get_stocktake_snapshot_drift(p_stocktake_id uuid)
returns table (product_id uuid, product_name text, movement_type text, quantity numeric, created_at timestamptz)
language sql stable set search_path = public as $$
  select moved.product_id, products.name, moved.movement_type, moved.quantity, moved.moved_at
  from stocktakes as count
  join stocktake_items as line on line.stocktake_id = count.id and counted_qty is null
  join stock_movements as moved
    on moved.branch_id = count.branch_id and moved.product_id = line.product_id and moved.moved_at > count.started_at
  join products on products.id = moved.product_id
  where count.id = p_stocktake_id and balance_after is not null
  order by moved.moved_at desc, moved.id
$$;
revoke execute on function get_stocktake_snapshot_drift from public, anon;

-- The movements of a product at a branch, in their order. Bounds without a zone are local time.
create function get_stock_item_record_card(p_branch_id uuid, p_product_id uuid, p_from timestamp, p_to timestamp)
returns table (
  created_at timestamptz, movement_type text, quantity numeric, unit_cost numeric, balance_after numeric,
  reference_type text, reference_id uuid, notes text
)
language sql stable set search_path = public as $$
  select created_at, movement_type, quantity, unit_cost, balance_after, reference_type, reference_id, notes
  from stock_movements
  where branch_id = p_branch_id and product_id = p_product_id
    and created_at between (p_from at time zone interval '2 hours') and (p_to at time zone interval '2 hours')
  order by created_at, id
$$;
revoke execute on function get_stock_item_record_card from public, anon;
