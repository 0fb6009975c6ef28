-- What the warehouse takes from the shelf for an order. Called by the server function `sales-documents`, which has locked the
-- order: two people complete its slips one after the other.

-- Lists what is set aside for the order and not picked. Several slips may list the same goods; they are picked once.
create function internal.make_slip(_order sales_orders, _slip_id uuid, _person uuid) returns text
language plpgsql set search_path = public as $$
declare
  _number text;
begin
  insert into picking_slips (id, tenant_id, branch_id, sales_order_id, is_sandbox, created_by)
  values (_slip_id, _order.tenant_id, _order.branch_id, _order.id, _order.is_sandbox, _person);
  insert into picking_slip_lines (
    tenant_id, picking_slip_id, sales_order_line_id, line_no, product_id, description, qty_to_pick, is_sandbox)
  select
    tenant_id, _slip_id, id, row_number() over (order by line_no, created_at, id), product_id, description,
    quantity_allocated - quantity_picked, _order.is_sandbox
  from sales_order_lines
  where sales_order_id = _order.id and quantity_allocated > quantity_picked;
  if not found then raise exception 'Nothing left to pick on this order' using errcode = 'check_violation'; end if;
  _number := next_document_number(_order.tenant_id, _order.branch_id, 'picking_slip', 'PS');
  update picking_slips set slip_number = _number where id = _slip_id;
  return _number;
end $$;

-- Serial units that the order holds for a line and nobody has picked.
create function internal.pick_units(_slip picking_slips, _line picking_slip_lines, _units uuid[], _person uuid) returns void
language plpgsql set search_path = public as $$
declare
  _refused text;
begin
  perform from stock_units where id = any (_units) order by id for no key update;
  select string_agg(coalesce(serial_number, unit_number, given.id::text), ', ') into _refused
  from unnest(_units) as given(id) left join stock_units as unit on unit.id = given.id
  where unit.status is distinct from 'allocated' or not exists (
    select from stock_allocations
    where unit_id = given.id and source_line_id = _line.sales_order_line_id and not released);
  if _refused is not null then
    raise exception 'Picked already, or not set aside for this line: %', _refused using errcode = 'check_violation';
  end if;
  insert into picking_slip_line_units (tenant_id, picking_slip_id, picking_slip_line_id, unit_id, is_sandbox)
  select _slip.tenant_id, _slip.id, _line.id, unit_id, _slip.is_sandbox from unnest(_units) as unit_id;
  perform internal.move_units(
    _units, '{"status": "picked"}',
    jsonb_build_object(
      'event_type', 'picked', 'source_type', 'sales_order', 'source_id', _slip.sales_order_id, 'actor_id', _person,
      'notes', 'Picked on slip ' || _slip.slip_number));
end $$;

-- `_picks` are {line_id, quantity, unit_ids} by line of the slip. Whatever part was picked, the slip is done: the rest goes on
-- the next one.
create function internal.complete_slip(_slip picking_slips, _picks jsonb, _person uuid) returns void
language plpgsql set search_path = public as $$
declare
  _pick record;
  _line picking_slip_lines;
  _wanted record;
begin
  for _pick in select * from jsonb_to_recordset(_picks) as given(line_id uuid, quantity numeric, unit_ids uuid[]) loop
    select * into _line from picking_slip_lines where id = _pick.line_id and picking_slip_id = _slip.id;
    select quantity_picked + _pick.quantity as picked, quantity_allocated as allocated into _wanted
    from sales_order_lines where id = _line.sales_order_line_id;
    if not found then
      raise exception 'Order line missing' using errcode = 'check_violation';
    elsif _wanted.picked > _wanted.allocated then
      raise exception 'Over-pick blocked: line would go to % of % allocated',
        trim_scale(_wanted.picked), trim_scale(_wanted.allocated) using errcode = 'check_violation';
    elsif _pick.unit_ids <> '{}' then
      if cardinality(_pick.unit_ids) <> _pick.quantity then
        raise exception 'Serial count (%) must equal qty picked (%)',
          cardinality(_pick.unit_ids), trim_scale(_pick.quantity) using errcode = 'check_violation';
      end if;
      perform internal.pick_units(_slip, _line, _pick.unit_ids, _person);
    end if;
    update picking_slip_lines set qty_picked = qty_picked + _pick.quantity, picked_by = _person, picked_at = now()
    where id = _line.id;
    update sales_order_lines set quantity_picked = _wanted.picked where id = _line.sales_order_line_id;
  end loop;
  update picking_slips set status = 'picked', picked_at = now(), picked_by = _person where id = _slip.id;
  perform internal.follow_order(_slip.sales_order_id, _person, 'picked');
end $$;

-- Slips that the caller sees, with their orders and clients to search by.
create function picking_slip_list()
returns table (
  id uuid, tenant_id uuid, branch_id uuid, slip_number text, order_number text, client_name text, status text,
  created_at timestamptz, picked_at timestamptz
)
language sql stable as $$
  select
    slip.id, slip.tenant_id, slip.branch_id, slip.slip_number, o.order_number, client.name, slip.status, slip.created_at,
    slip.picked_at
  from public.picking_slips slip
  left join public.sales_orders o on o.id = slip.sales_order_id
  left join public.fin_customers client on client.id = o.client_id
$$;
revoke execute on function picking_slip_list from public, anon;
