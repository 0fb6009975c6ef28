-- Serial units whose record can't be relied on: one row for each thing that is wrong. Like stock_list it names the schema in
-- each place and sets nothing, so that the planner looks into it.
create function get_serial_integrity_exceptions(p_tenant_id uuid)
returns table (unit_id uuid, issue text, serial_number text, product_name text, detail text)
language sql stable as $$
  select unit.id, found.issue, unit.serial_number, product.name, found.detail
  from public.stock_units unit
  join public.products product on product.id = unit.product_id
  cross join lateral (
    select 'Missing serial' as issue, 'Unit ' || coalesce(unit.unit_number, unit.id::text) || ' has no serial number' as detail
    where product.tracking_mode = 'serial' and coalesce(trim(unit.serial_number), '') = ''
    union all
    select 'Sold without client', 'Nobody is on record who bought it'
    where unit.status = 'sold' and unit.client_id is null
    union all
    -- Serial numbers themselves are unique, but for blanks around them.
    select 'Duplicate identifier', own.identifier_type || ' ' || own.identifier_value || ' is also on another unit'
    from public.stock_unit_identifiers own
    where own.unit_id = unit.id and exists (
      select from public.stock_unit_identifiers other join public.stock_units holder on holder.id = other.unit_id
      where lower(trim(other.identifier_value)) = lower(trim(own.identifier_value))
        and other.identifier_type = own.identifier_type and holder.id <> unit.id and holder.tenant_id = unit.tenant_id)
  ) as found
  where unit.tenant_id = p_tenant_id
$$;
revoke execute on function get_serial_integrity_exceptions from public, anon;

-- Corrects by hand where a unit is. `p_seen` is the status that the person saw.
create function change_unit_status(p_unit_id uuid, p_seen text, p_status text, p_client_id uuid, p_note text) returns void
language plpgsql security definer set search_path = public as $$
declare
  _unit stock_units;
  _branch_id uuid;
  _before integer;
  _was_on_hand boolean;
  _is_sale constant boolean := p_status = 'sold';
begin
  select * into _unit from stock_units where id = p_unit_id and branch_id = any (access.branches());
  if not found then
    raise exception 'This unit lies at a branch where you don''t work' using errcode = '42501';
  end if;
  _branch_id := _unit.branch_id;
  perform internal.hold_stock(_branch_id, _unit.product_id);
  select * into _unit from stock_units where id = p_unit_id for no key update;
  if (_unit.status, _unit.branch_id) is distinct from (p_seen, _branch_id) then
    raise exception 'This unit is % by now',
      case when _unit.branch_id = _branch_id then replace(_unit.status, '_', ' ') else 'at another store' end
      using errcode = 'check_violation';
  elsif p_status not in (
    'in_stock', 'allocated', 'picked', 'sold', 'returned', 'in_repair', 'on_loan', 'written_off', 'lost_stolen') then
    raise exception 'There is no status %', p_status using errcode = 'check_violation';
  elsif _is_sale and not exists (select from fin_customers where id = p_client_id and tenant_id = _unit.tenant_id) then
    raise exception 'Pick the client who bought this unit — "sold" needs a counterparty on record.'
      using errcode = 'check_violation';
  end if;
  _was_on_hand := internal.is_on_hand(_unit);
  -- What the document brings back would else be back twice.
  if _unit.status = 'in_transit' or _unit.status = 'picked' and not _was_on_hand then
    raise exception 'This unit has left with a %',
      case _unit.status when 'picked' then 'delivery note: invoice or void that' else 'transfer: receive or cancel that' end
      using errcode = 'check_violation';
  end if;

  _before := internal.units_on_hand(_branch_id, _unit.product_id);
  perform internal.move_units(
    array[p_unit_id],
    jsonb_build_object('status', p_status)
      || case when _is_sale then jsonb_build_object('client_id', p_client_id, 'sold_at', now(), 'sale_id', null) else '{}' end,
    jsonb_build_object(
      'event_type', case when _is_sale then 'sold' end, 'source_type', 'manual', 'actor_id', access.author(),
      'notes', coalesce(nullif(trim(p_note), ''), case when _is_sale then 'Manual sale — client ' || p_client_id end)));
  select * into _unit from stock_units where id = p_unit_id;
  if internal.is_on_hand(_unit) <> _was_on_hand then
    perform internal.follow_units_by_hand(
      _branch_id, _unit.product_id, case when _was_on_hand then -1 else 1 end, _before, p_unit_id, null);
  end if;
end $$;
revoke execute on function change_unit_status from public, anon;

-- Goods with serial numbers of which a branch has more than it has units: they were received before anybody took down numbers.
-- `grv_line_id` is the delivery that they most likely came with.
create function missing_serials(_branch_id uuid)
returns table (
  product_id uuid, product_name text, branch_qty numeric, live_units integer, missing integer, grv_line_id uuid)
language sql stable security definer set search_path = public as $$
  select
    product.id, product.name, stock.quantity, coalesce(live.units, 0), floor(stock.quantity - coalesce(live.units, 0))::integer,
    internal.last_delivery(_branch_id, product.id)
  from branch_stock as stock
  join products as product on product.id = stock.product_id
  left join (
    select unit.product_id, count(*)::integer as units from stock_units as unit
    where unit.branch_id = _branch_id and internal.is_on_hand(unit)
    group by unit.product_id
  ) as live on live.product_id = product.id
  where stock.branch_id = _branch_id and _branch_id = any (access.branches()) and product.tracking_mode = 'serial'
    and stock.quantity - coalesce(live.units, 0) >= 1
  order by product.name, product.id
$$;
revoke execute on function missing_serials from public, anon;

-- Takes down units that lie in the store and came with no document, all or none. `p_units` are rows of stock_units with their ids,
-- so that a repeat adds nothing, and `identifiers`: what else is engraved on each, by {type, value}. `p_are_missing` says that
-- the stock figure counts them already.
create function add_stock_units(p_branch_id uuid, p_product_id uuid, p_units jsonb, p_are_missing boolean) returns void
language plpgsql security definer set search_path = public as $$
declare
  _tenant_id constant uuid := (select customer_id from branches where id = p_branch_id and id = any (access.branches()));
  _ids constant uuid[] := array(select (unit ->> 'id')::uuid from jsonb_array_elements(p_units) as unit);
  _serials constant text[] := array(select trim(unit ->> 'serial_number') from jsonb_array_elements(p_units) as unit);
  _count constant integer := cardinality(_ids);
  _stock numeric;
  _before integer;
  _known text[];
  _line_id uuid;
begin
  if _tenant_id is null then
    raise exception 'You have no right to add units to this branch' using errcode = '42501';
  elsif not exists (
    select from products where id = p_product_id and customer_id = _tenant_id and tracking_mode = 'serial') then
    raise exception 'This product has no serial numbers' using errcode = 'check_violation';
  end if;
  _stock := internal.hold_stock(p_branch_id, p_product_id);
  -- An attempt before this one has landed, and only its answer was lost.
  if _count = (
    select count(*) from stock_units as unit join unnest(_ids, _serials) as given(id, serial) using (id)
    where branch_id = p_branch_id and lower(serial_number) = lower(serial)) then
    return;
  end if;

  if '' = any (_serials) or array_position(_serials, null) is not null then
    raise exception 'Serial number is required' using errcode = 'check_violation';
  elsif (select count(distinct lower(serial)) from unnest(_serials) as serial) < _count then
    raise exception 'The same serial number stands here twice' using errcode = 'check_violation';
  end if;
  _known := array(
    select serial from unnest(_serials) with ordinality as given(serial, place)
    where exists (select from stock_units where tenant_id = _tenant_id and lower(serial_number) = lower(serial))
    order by place);
  if _known <> '{}' then
    raise exception 'Already on file: %', array_to_string(_known[:3], ', ') || case when cardinality(_known) > 3 then '…' else '' end
      using errcode = 'check_violation';
  end if;

  _before := internal.units_on_hand(p_branch_id, p_product_id);
  if p_are_missing then
    if _count > coalesce(_stock, 0) - _before then
      raise exception 'Somebody else has captured serial numbers of this product meanwhile' using errcode = 'check_violation';
    end if;
    _line_id := internal.last_delivery(p_branch_id, p_product_id);
  end if;
  perform internal.make_units(
    array(
      select jsonb_populate_record(null::stock_units, to_jsonb(given) || jsonb_build_object(
        'tenant_id', _tenant_id, 'branch_id', p_branch_id, 'product_id', p_product_id,
        'serial_number', trim(serial_number), 'grv_line_id', _line_id))
      from rows from (
        jsonb_to_recordset(p_units) as (
          id uuid, serial_number text, condition text, cost numeric, warranty_starts_at date, warranty_expires_at date, notes text)
      ) with ordinality as given
      order by ordinality),
    jsonb_build_object(
      'source_type', case when _line_id is null then 'manual' else 'grv_line' end, 'source_id', _line_id,
      'actor_id', access.author(),
      'notes', case when p_are_missing then 'backfilled — product converted to serial tracking after receipt' end));
  insert into stock_unit_identifiers (unit_id, identifier_type, identifier_value)
  select (unit ->> 'id')::uuid, mark ->> 'type', trim(mark ->> 'value')
  from jsonb_array_elements(p_units) as unit cross join jsonb_array_elements(nullif(unit -> 'identifiers', 'null')) as mark
  where trim(mark ->> 'value') <> '';
  if not p_are_missing then
    perform internal.follow_units_by_hand(
      p_branch_id, p_product_id, _count, _before, _ids[1], (p_units #>> '{0,cost}')::numeric);
  end if;
end $$;
revoke execute on function add_stock_units from public, anon;
