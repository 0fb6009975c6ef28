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

-- Corrects by hand where a unit is, and puts it on the unit's history with the same stroke. `p_seen` is the status that the
-- person saw.
create function change_unit_status(p_unit_id uuid, p_seen text, p_status text, p_client_id uuid, p_note text) returns void
language plpgsql security definer set search_path = public as $$
declare
  _unit stock_units;
  _is_sale constant boolean := p_status = 'sold';
begin
  select * into _unit from stock_units where id = p_unit_id and branch_id = any (access.branches()) for no key update;
  if not found then
    raise exception 'This unit lies at a branch where you don''t work' using errcode = '42501';
  elsif _unit.status <> p_seen then
    raise exception 'This unit is % by now', replace(_unit.status, '_', ' ') using errcode = 'check_violation';
  elsif p_status not in (
    'in_stock', 'allocated', 'picked', 'sold', 'returned', 'in_repair', 'on_loan', 'written_off', 'lost_stolen') then
    raise exception 'There is no status %', p_status using errcode = 'check_violation';
  elsif _is_sale and not exists (select from fin_customers where id = p_client_id and tenant_id = _unit.tenant_id) then
    raise exception 'Pick the client who bought this unit — "sold" needs a counterparty on record.'
      using errcode = 'check_violation';
  end if;
  update stock_units set
    status = p_status,
    client_id = case when _is_sale then p_client_id else client_id end,
    sold_at = case when _is_sale then now() else sold_at end
  where id = p_unit_id;
  insert into stock_unit_events (
    tenant_id, unit_id, event_type, source_type, previous_status, new_status, actor_id, notes)
  values (
    _unit.tenant_id, p_unit_id, case when _is_sale then 'sold' else 'status_changed' end, 'manual', _unit.status, p_status,
    internal.known_person(auth.uid(), _unit.tenant_id),
    coalesce(nullif(trim(p_note), ''), case when _is_sale then 'Manual sale — client ' || p_client_id end));
end $$;
revoke execute on function change_unit_status from public, anon;
