-- Goods that are told apart: serial units, and batches that expire.

-- The one way to move serial units, which puts each step on record. `_to` are the columns that change, `_event` those of the
-- record. A unit that is there already isn't moved again. Returns how many were moved.
create function internal.move_units(_units uuid[], _to jsonb, _event jsonb) returns integer
language plpgsql set search_path = public as $$
declare
  _moved integer;
begin
  with before as (
    select id, status, branch_id from stock_units where id = any (_units) order by id for no key update
  ), moved as (
    update stock_units as unit set (status, branch_id, sale_id, client_id, sold_at, grv_line_id, supplier_id, cost, received_at) = (
      select
        next.status, next.branch_id, next.sale_id, next.client_id, next.sold_at, next.grv_line_id, next.supplier_id, next.cost,
        next.received_at
      from jsonb_populate_record(unit, _to) as next)
    from before
    where unit.id = before.id
      and (before.status, before.branch_id) is distinct from (
        _to ->> 'status', coalesce((_to ->> 'branch_id')::uuid, before.branch_id))
    returning unit.id, unit.tenant_id, before.status as previous, unit.status, unit.branch_id
  )
  insert into stock_unit_events (
    tenant_id, unit_id, event_type, previous_status, new_status, source_type, source_id, source_line_id, to_branch_id,
    actor_id, notes, is_sandbox)
  select
    tenant_id, moved.id, coalesce(_event ->> 'event_type', 'status_changed'), previous, moved.status, _event ->> 'source_type',
    (_event ->> 'source_id')::uuid, (_event ->> 'source_line_id')::uuid, moved.branch_id,
    internal.known_person((_event ->> 'actor_id')::uuid, tenant_id), _event ->> 'notes', branches.is_sandbox
  from moved join branches on branches.id = moved.branch_id;
  get diagnostics _moved = row_count;
  return _moved;
end $$;

-- The one way in which units come into being: each with a number of its own, its maker's mark and the first line of its history.
create function internal.make_units(_units stock_units[], _event jsonb) returns uuid[]
language sql set search_path = public as $$
  with unit as (
    insert into stock_units (
      id, tenant_id, branch_id, product_id, unit_number, serial_number, condition, cost, received_at, supplier_id, grv_line_id,
      warranty_starts_at, warranty_expires_at, notes, created_by)
    select
      coalesce(id, gen_random_uuid()), tenant_id, branch_id, product_id,
      next_document_number(tenant_id, branch_id, 'stock_unit', 'U'), serial_number, condition, cost, now(), supplier_id,
      grv_line_id, warranty_starts_at, warranty_expires_at, notes,
      internal.known_person((_event ->> 'actor_id')::uuid, tenant_id)
    from unnest(_units) with ordinality
    order by ordinality
    returning *
  ), identifier as (
    insert into stock_unit_identifiers (unit_id, identifier_type, identifier_value, is_primary)
    select id, 'manufacturer', serial_number, true from unit
  ), event as (
    insert into stock_unit_events (
      tenant_id, unit_id, event_type, new_status, source_type, source_id, source_line_id, to_branch_id, actor_id, notes, is_sandbox)
    select
      tenant_id, unit.id, 'received', unit.status, _event ->> 'source_type', (_event ->> 'source_id')::uuid,
      (_event ->> 'source_line_id')::uuid, branch_id, created_by, _event ->> 'notes', branches.is_sandbox
    from unit join branches on branches.id = branch_id
  )
  select coalesce(array_agg(id), '{}') from unit
$$;

-- With a voided sale its units are on the shelf again. After settle_sale by its name, for tills take the stock record first.
create function return_voided_units() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform internal.move_units(
    array(select id from stock_units where sale_id = new.id and status = 'sold'),
    jsonb_build_object('status', 'in_stock', 'branch_id', new.branch_id),
    jsonb_build_object('source_type', 'sale', 'source_id', new.id, 'notes', 'Sale voided', 'actor_id', auth.uid()));
  return null;
end $$;
create trigger settle_units after update of payment_status on sales
  for each row when (lower(new.payment_status) = 'voided' and lower(old.payment_status) is distinct from 'voided')
  execute function return_voided_units();

-- What leaves the shelf comes from the batch that expires first, and what comes back goes to the one that expires last. Whoever
-- calls holds the product's stock record.
create function internal.take_from_batches(_branch_id uuid, _product_id uuid, _quantity numeric)
returns table (batch_id uuid, taken numeric)
language sql set search_path = public as $$
  with batch as (
    select
      id, room, sum(room) over (order by expires_at * sign(_quantity), received_at, id) - room as before
    from (
      select
        id, received_at, coalesce(extract(epoch from expiry_date), 1e12) as expires_at,
        case when _quantity > 0 then quantity_remaining else quantity_received - quantity_remaining end as room
      from stock_batches
      where branch_id = _branch_id and product_id = _product_id and status = 'active'
    ) as active
    where room > 0
  )
  update stock_batches set quantity_remaining = quantity_remaining - sign(_quantity) * least(room, abs(_quantity) - before)
  from batch
  where batch.id = stock_batches.id and before < abs(_quantity)
  returning batch.id, sign(_quantity) * least(room, abs(_quantity) - before)
$$;

-- What goes to another branch is noted on the transfer, and arrives there with its number and its day of expiry. What fell
-- short was of the batches that expire last.
create function internal.bring_batches(_moved stock_movements) returns void
language sql set search_path = public as $$
  with sent as (
    select batch.*, pick.quantity, sum(pick.quantity) over (order by expiry_date, batch.received_at, batch.id) - pick.quantity as before
    from document_line_units as pick join stock_batches as batch on batch.id = batch_id
    where doc_type = 'transfer' and doc_id = _moved.reference_id and product_id = _moved.product_id
  )
  insert into stock_batches (
    tenant_id, branch_id, product_id, batch_number, expiry_date, received_at, quantity_received, quantity_remaining,
    supplier_id, cost_per_unit)
  select
    tenant_id, _moved.branch_id, product_id, batch_number, expiry_date, now(), arrived, arrived, supplier_id, cost_per_unit
  from sent cross join lateral (select least(quantity, _moved.quantity - before) as arrived) as part
  where arrived > 0
$$;

-- A voucher brings its batches itself, and takes them back.
create function follow_batches() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _transfer record;
  _part record;
begin
  if new.reference_type = 'transfer' then
    select header.tenant_id, to_branch_id, line.id as line_id into _transfer
    from transfer_headers as header join transfer_lines as line on transfer_id = header.id and product_id = new.product_id
    where header.id = new.reference_id
    limit 1;
    if new.branch_id = _transfer.to_branch_id then
      perform internal.bring_batches(new);
      return null;
    end if;
  end if;
  if not exists (select from stock_batches where branch_id = new.branch_id and product_id = new.product_id) then
    return null;
  end if;
  for _part in select * from internal.take_from_batches(new.branch_id, new.product_id, -new.quantity) loop
    if new.reference_type = 'transfer' and _part.taken > 0 then
      insert into document_line_units (tenant_id, doc_type, doc_id, doc_line_id, batch_id, quantity)
      values (_transfer.tenant_id, 'transfer', new.reference_id, _transfer.line_id, _part.batch_id, _part.taken);
    end if;
  end loop;
  return null;
end $$;
create trigger follow_batches after insert on stock_movements
  for each row when (new.balance_after is not null and new.reference_type <> 'grv') execute function follow_batches();

-- Transfers and issues name the units that go, in `document_line_units`. A transfer marks those that never arrived with the
-- quantity 0, and they stay with the branch that sent them.
create function internal.document_units(_doc_type text, _id uuid, _arrived boolean default true) returns uuid[]
language sql stable set search_path = public as $$
  select array(
    select unit_id from document_line_units
    where doc_type = _doc_type and doc_id = _id and unit_id is not null and (quantity > 0) = _arrived)
$$;

-- Goods with serial numbers leave and arrive one by one: without their numbers nobody knows later which of them is where.
create function internal.demand_units(
  _product_id uuid, _quantity numeric, _units uuid[], _branch_id uuid, _status text) returns void
language plpgsql set search_path = public as $$
declare
  _named integer;
begin
  if not exists (select from products where id = _product_id and tracking_mode = 'serial') then
    return;
  end if;
  -- Two documents that name one unit at the same moment take their turns.
  perform from stock_units where id = any (_units) order by id for no key update;
  select count(*) into _named from stock_units
  where id = any (_units) and product_id = _product_id and branch_id = _branch_id and status = _status;
  if _named <> _quantity then
    raise exception '"%" needs % serial numbers that are %, and % are named',
      (select name from products where id = _product_id), trim_scale(_quantity), replace(_status, '_', ' '), _named
      using errcode = 'check_violation';
  end if;
end $$;

create function internal.line_units(_line_id uuid) returns uuid[]
language sql stable set search_path = public as $$
  select array(select unit_id from document_line_units where doc_line_id = _line_id and unit_id is not null and quantity > 0)
$$;

create function move_transfer_units() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _event constant jsonb := jsonb_build_object('source_type', 'transfer', 'source_id', new.id, 'actor_id', auth.uid());
  _at_home constant jsonb := jsonb_build_object('status', 'in_stock', 'branch_id', new.from_branch_id);
begin
  if new.status <> 'cancelled' then
    perform internal.demand_units(
      product_id,
      case new.status when 'received' then coalesce(quantity_received, quantity_sent) else quantity_sent end,
      internal.line_units(id), new.from_branch_id,
      case new.status when 'in_transit' then 'in_stock' else 'in_transit' end)
    from transfer_lines where transfer_id = new.id;
  end if;
  if new.status = 'in_transit' then
    perform internal.move_units(
      internal.document_units('transfer', new.id), '{"status": "in_transit"}', _event || '{"event_type": "dispatched"}');
  elsif new.status = 'received' then
    perform internal.move_units(
      internal.document_units('transfer', new.id), _at_home || jsonb_build_object('branch_id', new.to_branch_id),
      _event || '{"event_type": "received"}');
    perform internal.move_units(internal.document_units('transfer', new.id, false), _at_home, _event);
  elsif old.status = 'in_transit' then
    perform internal.move_units(
      internal.document_units('transfer', new.id) || internal.document_units('transfer', new.id, false), _at_home, _event);
  end if;
  return null;
end $$;
-- By its name it comes after settle_stock: tills take the stock record before the unit, too, and would else wait for each other.
create trigger take_units after update of status on transfer_headers
  for each row when (old.status <> new.status) execute function move_transfer_units();

create function write_off_issued_units() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform internal.demand_units(product_id, quantity, internal.line_units(id), new.branch_id, 'in_stock')
  from stock_issue_items where stock_issue_id = new.id;
  perform internal.move_units(
    internal.document_units('stock_issue', new.id), '{"status": "written_off"}',
    jsonb_build_object('source_type', 'stock_issue', 'source_id', new.id, 'actor_id', coalesce(auth.uid(), new.issued_by)));
  return null;
end $$;
create trigger take_units after update of status on stock_issues
  for each row when (old.status <> new.status) execute function write_off_issued_units();

-- A line that is taken off a document would else leave its units on it, and they would go along.
create function release_line_units() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  delete from document_line_units where doc_line_id = old.id;
  return null;
end $$;
create trigger release_units after delete on transfer_lines
  for each row execute function release_line_units();
create trigger release_units after delete on stock_issue_items
  for each row execute function release_line_units();

-- What was thought lost is found again with its number.
create function move_adjusted_units() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _is_found constant boolean := new.quantity_change > 0;
begin
  perform internal.demand_units(
    new.product_id, abs(new.quantity_change), new.unit_ids, new.branch_id,
    case when _is_found then 'written_off' else 'in_stock' end);
  perform internal.move_units(
    array(select id from stock_units where id = any (new.unit_ids) and product_id = new.product_id and branch_id = new.branch_id),
    jsonb_build_object('status', case when _is_found then 'in_stock' else 'written_off' end),
    jsonb_build_object(
      'source_type', 'stock_adjustment', 'source_id', new.id, 'actor_id', new.adjusted_by, 'notes', new.adjustment_type));
  return null;
end $$;
create trigger move_units after insert on stock_adjustments
  for each row execute function move_adjusted_units();
