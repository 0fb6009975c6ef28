-- Refuses a receipt in words for who stands at the delivery.
create function internal.refuse_receipt(_title text, _text text) returns void language plpgsql as $$
begin
  raise exception '%', _text using errcode = 'P0001', detail = _title;
end $$;

-- What somebody has captured for the lines of a voucher: [{lineId, serials, batchNumber, expiry}]. Says what is missing. Free
-- goods are told apart like those that were paid for.
create function internal.check_captured(_grv grv_headers, _captured jsonb) returns void
language plpgsql set search_path = public as $$
declare
  _line record;
  _all text[] := '{}';
  _known text[];
begin
  for _line in
    select
      grv_lines.id, coalesce(product_name, products.name, 'item') as name, line.units as quantity,
      coalesce(tracking_mode, 'none') as mode, nullif(trim(captured.batch), '') as batch,
      array(select trim(serial) from jsonb_array_elements_text(captured.serials) as serial where trim(serial) <> '') as serials
    from grv_lines
    join internal.received_lines(_grv) as line using (id)
    join products on products.id = grv_lines.product_id
    left join lateral (
      select entry ->> 'batchNumber' as batch, coalesce(nullif(entry -> 'serials', 'null'), '[]') as serials
      from jsonb_array_elements(_captured) as entry where entry ->> 'lineId' = grv_lines.id::text
    ) as captured on true
    where grv_id = _grv.id and line.units <> 0
    order by sort_order, grv_lines.id
  loop
    if _line.mode = 'batch' and _line.batch is null and _line.quantity > 0 then
      perform internal.refuse_receipt('Batch number required', format('Line "%s" needs a batch number.', _line.name));
    end if;
    continue when _line.mode <> 'serial';
    if abs(_line.quantity) < 1 then
      perform internal.refuse_receipt('Serial numbers required',
        format('Line "%s" is sold by the piece, and %s is no whole one.', _line.name, trim_scale(_line.quantity)));
    elsif cardinality(_line.serials) <> floor(abs(_line.quantity)) then
      perform internal.refuse_receipt('Serial numbers required', format('Line "%s" needs %s serial number%s.',
        _line.name, floor(abs(_line.quantity)), case when floor(abs(_line.quantity)) = 1 then '' else 's' end));
    elsif (select count(distinct lower(serial)) from unnest(_line.serials) as serial) <> cardinality(_line.serials) then
      perform internal.refuse_receipt('Duplicate serials', format('Line "%s" has duplicate serial numbers.', _line.name));
    end if;
    _all := _all || _line.serials;
    if _line.quantity < 0 then
      select array_agg(serial) into _known
      from unnest(_line.serials) as serial
      where not exists (
        select from stock_units
        where tenant_id = _grv.tenant_id and branch_id = _grv.branch_id and lower(serial_number) = lower(serial)
          and status = 'in_stock');
      if _known is not null then
        perform internal.refuse_receipt('Not in stock', 'Not in stock here: ' || array_to_string(_known[:5], ', ') || '.');
      end if;
    else
      -- One that was taken off the books may come back.
      select array_agg(serial) into _known
      from unnest(_line.serials) as serial
      join stock_units on tenant_id = _grv.tenant_id and lower(serial_number) = lower(serial) and status <> 'written_off';
      if _known is not null then
        perform internal.refuse_receipt('Duplicate serial numbers', 'Already on file: ' || array_to_string(_known[:5], ', ')
          || case when cardinality(_known) > 5 then format(' (+%s more)', cardinality(_known) - 5) else '' end
          || '. Every serial must be unique across the whole company.');
      end if;
    end if;
  end loop;
  if (select count(distinct lower(serial)) from unnest(_all) as serial) <> cardinality(_all) then
    perform internal.refuse_receipt('Duplicate serials', 'The same serial number appears on more than one line.');
  end if;
end $$;

-- Receives a voucher: its units and batches, its goods, its costs, all or nothing. Who asks again after a lost answer hears
-- the same; who comes second hears who was first. Another voucher with the supplier's same number is most likely the same
-- delivery, captured at the till and at the desk: then nothing is written until somebody says that it is another.
create function internal.receive_goods(_grv_id uuid, _captured jsonb, _person uuid, _is_another boolean default false)
returns jsonb
language plpgsql set search_path = public as $$
declare
  _grv grv_headers;
  _same grv_headers;
  _line record;
begin
  select * into _grv from grv_headers where id = _grv_id for no key update;
  if _grv.status in ('received', 'posted') then
    return jsonb_build_object(
      'received', false, 'receivedBy', (select full_name from profiles where id = _grv.received_by),
      'receivedAt', _grv.received_date, 'isOwn', _grv.received_by = _person);
  elsif _grv.status is distinct from 'draft' then
    perform internal.refuse_receipt('Cannot receive', 'This voucher was cancelled.');
  elsif not exists (
    select from grv_lines where grv_id = _grv_id and product_id is not null
      and (quantity_received <> 0 or free_qty > 0)
  ) then
    perform internal.refuse_receipt('Cannot receive',
      'Add at least one line linked to a product with Qty Recv > 0 before marking Received.');
  end if;
  if not _is_another then
    select * into _same from grv_headers
    where tenant_id = _grv.tenant_id and id <> _grv_id and supplier_id = _grv.supplier_id and status in ('received', 'posted')
      and lower(trim(supplier_invoice_number)) = nullif(lower(trim(_grv.supplier_invoice_number)), '')
    order by received_date desc limit 1;
    if found then
      return jsonb_build_object('received', false, 'sameDelivery', jsonb_build_object(
        'number', _same.grv_number, 'reference', _same.supplier_invoice_number, 'receivedAt', _same.received_date));
    end if;
  end if;
  perform internal.check_captured(_grv, _captured);

  for _line in
    select
      grv_lines.id, grv_lines.product_id, cost.units as quantity, tracking_mode as mode, cost.unit_cost,
      trim(captured.entry ->> 'batchNumber') as batch, nullif(captured.entry ->> 'expiry', '')::date as expiry,
      array(select trim(serial) from jsonb_array_elements_text(nullif(captured.entry -> 'serials', 'null')) as serial
        where trim(serial) <> '') as serials
    from grv_lines
    join products on products.id = grv_lines.product_id
    join internal.received_lines(_grv) as cost on cost.id = grv_lines.id
    left join lateral (
      select entry from jsonb_array_elements(_captured) as entry where entry ->> 'lineId' = grv_lines.id::text
    ) as captured on true
    where grv_id = _grv_id and cost.units <> 0 and tracking_mode in ('serial', 'batch')
    order by sort_order, grv_lines.id
  loop
    if _line.mode = 'serial' then
      perform internal.receive_units(_grv, _line.id, _line.product_id, _line.serials, _line.quantity, _line.unit_cost, _person);
    elsif _line.quantity < 0 then
      perform internal.take_from_batches(_grv.branch_id, _line.product_id, -_line.quantity);
    else
      with batch as (
        insert into stock_batches (
          tenant_id, branch_id, product_id, batch_number, expiry_date, received_at, quantity_received, quantity_remaining,
          supplier_id, grv_line_id, cost_per_unit)
        values (
          _grv.tenant_id, _grv.branch_id, _line.product_id, _line.batch, _line.expiry, now(), _line.quantity, _line.quantity,
          _grv.supplier_id, _line.id, _line.unit_cost)
        returning id
      )
      update grv_lines set batch_id = (select id from batch), expiry_date = _line.expiry where id = _line.id;
    end if;
  end loop;

  update grv_lines set backorder_qty = greatest(coalesce(quantity_ordered, 0) - coalesce(quantity_received, 0), 0)
  where grv_id = _grv_id;
  update grv_headers set status = 'received', received_date = now(), received_by = internal.known_person(_person, tenant_id)
  where id = _grv_id;
  return jsonb_build_object('received', true);
end $$;

-- The serial units of one line, in or back to the supplier.
create function internal.receive_units(
  _grv grv_headers, _line_id uuid, _product_id uuid, _serials text[], _quantity numeric, _unit_cost numeric, _person uuid
) returns void
language plpgsql set search_path = public as $$
declare
  _event constant jsonb := jsonb_build_object(
    'source_type', 'grv', 'source_id', _grv.id, 'source_line_id', _line_id, 'actor_id', _person);
  _units uuid[] := array(
    select id from stock_units
    where tenant_id = _grv.tenant_id and lower(serial_number) in (select lower(serial) from unnest(_serials) as serial));
begin
  if _quantity < 0 then
    perform internal.move_units(
      _units, '{"status": "written_off"}', _event || jsonb_build_object('notes', 'Returned to the supplier'));
  else
    perform internal.move_units(
      _units,
      jsonb_build_object(
        'status', 'in_stock', 'branch_id', _grv.branch_id, 'sale_id', null, 'client_id', null, 'sold_at', null,
        'grv_line_id', _line_id, 'supplier_id', _grv.supplier_id, 'cost', _unit_cost, 'received_at', now()),
      _event || '{"event_type": "received"}');
    _units := _units || internal.make_units(
      array(
        select jsonb_populate_record(null::stock_units, jsonb_build_object(
          'tenant_id', _grv.tenant_id, 'branch_id', _grv.branch_id, 'product_id', _product_id, 'serial_number', serial,
          'cost', _unit_cost, 'supplier_id', _grv.supplier_id, 'grv_line_id', _line_id))
        from unnest(_serials) with ordinality as given(serial, place)
        where not exists (
          select from stock_units where tenant_id = _grv.tenant_id and lower(serial_number) = lower(serial))
        order by place),
      _event);
  end if;
  insert into grv_line_units (tenant_id, grv_line_id, unit_id)
  select _grv.tenant_id, _line_id, id from unnest(_units) as id where id is not null
  on conflict do nothing;
end $$;
