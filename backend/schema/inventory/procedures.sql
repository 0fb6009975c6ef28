-- The shelves of all branches that the caller sees. It names the schema in each place and sets nothing, so that the
-- planner looks into it: who asks for the first hundred of a branch gets them from the index, and not from a list of all.
create function stock_list()
returns table (
  id uuid, customer_id uuid, branch_id uuid, is_demo boolean, branch_name text, branch_code text,
  product_id uuid, product_name text, sku text,
  -- Of products on sale alone.
  department_id uuid,
  quantity numeric, min_quantity numeric, max_quantity numeric, last_restocked_at timestamptz,
  stock_level text
)
language sql stable as $$
  select
    stock.id, branch.customer_id, branch.id, branch.is_demo, branch.name, branch.code,
    stock.product_id, product.name, product.sku,
    case when product.is_active then product.department_group_id end,
    stock.quantity, stock.min_quantity, stock.max_quantity, stock.last_restocked_at,
    case
      when stock.quantity <= 0 then 'out'
      when stock.quantity <= coalesce(stock.min_quantity, 0) then 'low'
      else 'in'
    end
  from public.branch_stock stock
  join public.branches branch on branch.id = stock.branch_id
  left join public.products product on product.id = stock.product_id
$$;
revoke execute on function stock_list from public, anon;

-- The products on sale that a branch, or each open branch of the company, has no stock record of.
create function missing_stock(_customer_id uuid, _branch_id uuid default null, _is_demo boolean default false)
returns table (branch_id uuid, product_id uuid)
language sql stable set search_path = public as $$
  select branches.id, products.id
  from branches join products using (customer_id)
  where customer_id = _customer_id
    and products.is_active
    and case
      when _branch_id is null then branches.is_active and branches.is_demo = _is_demo
      else branches.id = _branch_id
    end
    and not exists (
      select from branch_stock stock where stock.branch_id = branches.id and stock.product_id = products.id)
$$;
revoke execute on function missing_stock from public, anon;

-- Creates the first 10,000 of them, empty, and says how many that were at each branch: all at once, they would hold up the
-- sales of a large company for ten seconds. A sale may be faster, and has then made its record itself.
create function create_missing_stock(_customer_id uuid, _branch_id uuid default null, _is_demo boolean default false)
returns table (branch_id uuid, records integer)
language sql set search_path = public as $$
  with created as (
    insert into branch_stock (branch_id, product_id, quantity, min_quantity)
    select branch_id, product_id, 0, 0 from missing_stock(_customer_id, _branch_id, _is_demo) limit 10000
    on conflict do nothing
    returning branch_stock.branch_id
  )
  select branch_id, count(*)::integer from created group by branch_id
$$;
revoke execute on function create_missing_stock from public, anon;

-- Goods have arrived at another place of the same branch. What a product has at no place yet lies where goods are received.
create function receive_stock_transfer(_transfer_id uuid) returns void
language plpgsql volatile security definer set search_path = public as $$
declare
  _transfer stock_location_transfers;
begin
  select * into _transfer from stock_location_transfers where id = _transfer_id for no key update;
  if not found or not _transfer.branch_id = any (access.branches()) then
    raise exception 'permission denied for this transfer' using errcode = '42501';
  elsif _transfer.status <> 'in_transit' then
    raise exception 'This transfer is % already', replace(_transfer.status, '_', ' ') using errcode = 'check_violation';
  end if;
  insert into stock_location_inventory (branch_id, location_id, product_id, qty_on_hand)
  select _transfer.branch_id, location.id, product_id, case when location.id = _transfer.from_location_id then stock.quantity else 0 end
  from (select distinct product_id from stock_location_transfer_lines where transfer_id = _transfer_id) as line
  join branch_stock as stock using (product_id)
  cross join unnest(array[_transfer.from_location_id, _transfer.to_location_id]) as location(id)
  where stock.branch_id = _transfer.branch_id and (
    location.id = _transfer.to_location_id or not exists (
      select from stock_location_inventory as held
      where held.branch_id = _transfer.branch_id and held.product_id = line.product_id))
  on conflict do nothing;
  insert into stock_location_inventory (branch_id, location_id, product_id, qty_on_hand)
  select _transfer.branch_id, location.id, product_id, sum(qty_sent * location.sign)
  from stock_location_transfer_lines
  cross join (values (_transfer.from_location_id, -1), (_transfer.to_location_id, 1)) as location(id, sign)
  where transfer_id = _transfer_id
  group by location.id, product_id
  on conflict (location_id, product_id) do update
    set qty_on_hand = stock_location_inventory.qty_on_hand + excluded.qty_on_hand;
  update stock_location_transfers set status = 'received' where id = _transfer_id;
end $$;
revoke execute on function receive_stock_transfer from public, anon;

-- What the places of a branch hold. As `stock_list` it lets the planner look inside.
create function location_stock()
returns table (
  id uuid, location_id uuid, product_id uuid, product_name text, sku text,
  qty_on_hand numeric, min_level numeric, par_level numeric, max_level numeric, stock_level text
)
language sql stable as $$
  select
    held.id, held.location_id, held.product_id, product.name, product.sku,
    held.qty_on_hand, held.min_level, held.par_level, held.max_level,
    case when held.qty_on_hand < held.min_level then 'low' else 'in' end
  from public.stock_location_inventory held left join public.products product on product.id = held.product_id
$$;
revoke execute on function location_stock from public, anon;

-- A transfer has arrived at the other branch: all its lines, or none. `_received` is `[{id, quantity}]`; `_missing_units` are
-- those with serial numbers that didn't come.
create function receive_transfer(_transfer_id uuid, _received jsonb, _missing_units uuid[] default '{}') returns void
language plpgsql set search_path = public as $$
declare
  _status text;
begin
  select status into _status from transfer_headers where id = _transfer_id for no key update;
  if not found then
    raise exception 'permission denied for this transfer' using errcode = '42501';
  elsif _status <> 'in_transit' then
    raise exception 'This transfer is % already', replace(_status, '_', ' ') using errcode = 'check_violation';
  end if;
  update transfer_lines as line set quantity_received = given.quantity
  from jsonb_to_recordset(_received) as given(id uuid, quantity numeric)
  where line.id = given.id and transfer_id = _transfer_id;
  update document_line_units set quantity = 0
  where doc_type = 'transfer' and doc_id = _transfer_id and unit_id = any (_missing_units);
  update transfer_headers set status = 'received', received_at = now() where id = _transfer_id;
end $$;
revoke execute on function receive_transfer from public, anon;

-- What a branch has made so far.
create function production_totals(_branch_id uuid)
returns table (batches integer, in_progress integer, completed integer, cost numeric)
language sql stable set search_path = public as $$
  select
    count(*)::integer, (count(*) filter (where status = 'in_progress'))::integer,
    (count(*) filter (where status = 'completed'))::integer,
    coalesce(sum(cost_per_unit * quantity_produced), 0)
  from production_batches where branch_id = _branch_id
$$;
revoke execute on function production_totals from public, anon;
