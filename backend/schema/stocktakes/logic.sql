-- Counts. A count is true for one moment, and the shop goes on selling. So each line keeps when it was counted, and its
-- difference is measured against what the system had then, by when goods moved and not by when the news of it came.

-- What the shelf held at a moment.
create function internal.on_hand_at(_branch_id uuid, _product_id uuid, _at timestamptz) returns numeric
language sql stable set search_path = public as $$
  select coalesce((
    select quantity from branch_stock where branch_id = _branch_id and product_id = _product_id
  ), 0) - coalesce((
    select sum(quantity) from stock_movements
    where branch_id = _branch_id and product_id = _product_id and balance_after is not null and moved_at > _at
      -- Goods are put on record when they have moved, or by a transaction that began a little earlier.
      and created_at > _at - interval '1 minute'
  ), 0)
$$;

-- The products that a count asks for, and what else lies on the shelves: somebody will find that too.
create function internal.products_to_count(_count stocktakes) returns table (product_id uuid)
language sql volatile set search_path = public as $$
  with candidate as (
    select product.id, product.category
    from products as product
    left join branch_products as listed on listed.product_id = product.id and listed.branch_id = _count.branch_id
    left join branch_stock as stock on stock.product_id = product.id and stock.branch_id = _count.branch_id
    where product.customer_id = _count.tenant_id
      and (listed.is_available or stock.quantity <> 0 or _count.scope_type = 'single_item')
  )
  select id from candidate
  where case _count.scope_type
    when 'by_category' then lower(trim(category)) in (
      select lower(trim(wanted)) from jsonb_array_elements_text(_count.scope_details -> 'categories') as wanted)
    when 'single_item' then id = (_count.scope_details ->> 'productId')::uuid
    else true
  end
  order by case _count.scope_type when 'random_sample' then random() end
  limit case _count.scope_type when 'random_sample' then (_count.scope_details ->> 'sampleSize')::integer end
$$;

-- The lines come with the count, all of one moment: made by a page, some sales would fall between its reads.
create function begin_stocktake() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _lines integer;
begin
  insert into stocktake_items (tenant_id, branch_id, stocktake_id, product_id, system_qty, cost_price)
  select new.tenant_id, new.branch_id, new.id, products.id, coalesce(quantity, 0), coalesce(average_cost, cost_excl, 0)
  from internal.products_to_count(new) as wanted
  join products on products.id = wanted.product_id
  left join branch_stock as stock on stock.product_id = products.id and stock.branch_id = new.branch_id;
  get diagnostics _lines = row_count;
  if _lines = 0 then
    raise exception 'There is nothing to count: the branch sells and stocks none of these products' using errcode = 'P0001';
  end if;
  insert into stocktake_events (tenant_id, branch_id, stocktake_id, event_type, actor_id, details)
  values (new.tenant_id, new.branch_id, new.id, 'created', new.counted_by, jsonb_build_object('item_count', _lines));
  return null;
end $$;
create trigger begin_stocktake after insert on stocktakes
  for each row when (new.scope_type is not null) execute function begin_stocktake();

create function number_stocktake() returns trigger language plpgsql security definer set search_path = public as $$
begin
  new.stocktake_number := next_document_number(new.tenant_id, new.branch_id, 'stocktake', 'STK');
  return new;
end $$;
create trigger number_stocktake before insert on stocktakes
  for each row when (new.stocktake_number is null) execute function number_stocktake();

-- Counting ends by the procedures, which move the stock: a status that a page writes would only look like it.
create function guard_stocktake() returns trigger language plpgsql as $$
declare
  _is_open constant boolean := old.status in ('in_progress', 'draft', 'counting');
begin
  if old.status = 'posted' or old.status = 'cancelled' or not _is_open and new.status in ('in_progress', 'draft', 'counting') then
    raise exception 'This count is % already', old.status using errcode = 'check_violation';
  end if;
  if new.status in ('posted', 'cancelled') and current_user in ('authenticated', 'anon') then
    raise exception 'A count is % by its own action', new.status using errcode = 'check_violation';
  end if;
  return new;
end $$;
create trigger guard_status before update of status on stocktakes
  for each row when (new.status <> old.status) execute function guard_stocktake();

-- Who counts says what lies there, and when he saw it: now, unless he tells of a sheet or a photo. The rest of the line is
-- the backend's.
create function note_count() returns trigger language plpgsql security definer set search_path = public as $$
declare
  _status constant text := (select status from stocktakes where id = new.stocktake_id for share);
begin
  if _status not in ('in_progress', 'draft', 'counting') and new.counted_qty is distinct from old.counted_qty
    and access.serves(new.branch_id) then
    raise exception 'This count is % already: nothing more can be counted', _status using errcode = 'check_violation';
  end if;
  if new.counted_qty is null then
    new.counted_at := null;
  elsif new.counted_at is null or new.counted_at > now()
    or new.counted_qty is distinct from old.counted_qty and new.counted_at is not distinct from old.counted_at then
    new.counted_at := clock_timestamp();
  end if;
  new.system_qty := internal.on_hand_at(new.branch_id, new.product_id, coalesce(new.counted_at, clock_timestamp()));
  return new;
end $$;
create trigger note_count before update of counted_qty, counted_at on stocktake_items
  for each row when (
    current_setting('tillora.posting_count', true) is distinct from 'yes'
    and (new.counted_qty, new.counted_at) is distinct from (old.counted_qty, old.counted_at)
  ) execute function note_count();

-- A whole sheet has one moment. Who corrects a line of it tells the same again, and to note_count that would look like no
-- moment at all. Fires before it, by its name.
create function keep_told_moment() returns trigger language plpgsql as $$
begin
  new.counted_at := new.counted_at + interval '1 microsecond';
  return new;
end $$;
create trigger keep_told_moment before update of counted_at on stocktake_items
  for each row when (new.counted_at = old.counted_at and new.counted_qty is distinct from old.counted_qty)
  execute function keep_told_moment();

-- A till without a line tells later of what it sold before the count, which has missed those goods already.
create function balance_late_movement() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _counted_at constant timestamptz := (
    select counted_at from branch_stock where branch_id = new.branch_id and product_id = new.product_id);
begin
  if _counted_at > new.moved_at then
    perform internal.move_stock(
      new.branch_id, new.product_id, -new.quantity, 'stocktake', 'stocktake', (
        select stocktake_id
        from stocktake_items as line join stocktakes as count on count.id = stocktake_id
        where line.branch_id = new.branch_id and product_id = new.product_id and status = 'posted'
          and line.counted_at > new.moved_at
        order by line.counted_at desc limit 1
      ), new.unit_cost, 'Moved before the count', p_is_sandbox => new.is_sandbox,
      -- As the count itself, or the next one, under way by now, would take it for news of its own time.
      p_moved_at => _counted_at);
  end if;
  return null;
end $$;
create trigger balance_late_movement after insert on stock_movements
  for each row
  when (new.reference_type in ('sale', 'refund') and new.balance_after is not null and new.moved_at < new.created_at)
  execute function balance_late_movement();
