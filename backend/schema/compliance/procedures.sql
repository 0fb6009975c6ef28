-- Enters what has come and gone between two days, on all registers of the store. What lacks its buyer waits for him. Returns how
-- many rows are new; asked again, it adds nothing.
create function fc_generate_entries_from_events(p_tenant uuid, p_branch uuid, p_from date, p_to date) returns integer
language plpgsql security definer set search_path = public as $$
begin
  perform access.demand_registers(p_branch, '{manage_firearms_register}');
  if not exists (select from branches where id = p_branch and customer_id = p_tenant) then
    raise exception 'This store is of another company' using errcode = 'check_violation';
  end if;
  return internal.file_movements(p_branch, p_from, p_to);
end $$;
revoke execute on function fc_generate_entries_from_events from public, anon;

-- What the registers of a store wait for: sales without a buyer, products of which nobody has said whether they are firearms, and
-- tills that may have sold something since they were heard of last.
create function firearms_open_matters(_branch_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform access.demand_registers(_branch_id, '{manage_firearms_register,certify_firearms_register}');
  return jsonb_build_object(
    'movements', (
      select coalesce(jsonb_agg(to_jsonb(movement) order by happened_at), '[]')
      from internal.register_movements(_branch_id) as movement where lacks_buyer),
    'products', (
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'name', name, 'is_untracked', tracking_mode is distinct from 'serial')
        order by name), '[]')
      from products
      where customer_id = (select customer_id from branches where branches.id = _branch_id) and is_active
        and (firearms_register is null and tracking_mode in ('serial', 'batch')
          or firearms_register in ('firearm', 'part') and tracking_mode is distinct from 'serial')),
    'tills', (
      select coalesce(jsonb_agg(jsonb_build_object('name', terminal_code, 'heard_at', last_activity) order by terminal_code), '[]')
      from terminals where terminals.branch_id = _branch_id and last_activity is not null));
end $$;
revoke execute on function firearms_open_matters from public, anon;

-- Computes every hash of a register anew. `broken_at` is the first row that isn't what was written; `lost_month` a certified month
-- whose last row is gone or another one.
create function check_firearms_register(_branch_id uuid, _register_type text) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform access.demand_registers(_branch_id, '{view_firearms_register,manage_firearms_register,certify_firearms_register}');
  return jsonb_build_object(
    'rows', (select count(*) from fc_register_entries where branch_id = _branch_id and register_type = _register_type),
    'broken_at', (
      select min(entry_seq) from (
        select entry_seq, row_hash is distinct from internal.hash_of_entry(entry)
          or prev_hash is distinct from lag(row_hash) over chain or entry_seq <> row_number() over chain as is_broken
        from fc_register_entries as entry
        where branch_id = _branch_id and register_type = _register_type
        window chain as (order by entry_seq)
      ) as checked where is_broken),
    'lost_month', (
      select min(period_start) from fc_certification_packs as pack
      where branch_id = _branch_id and register_type = _register_type and not exists (
        select from fc_register_entries as entry
        where entry.branch_id = _branch_id and entry.register_type = _register_type
          and entry_seq = last_entry_seq and row_hash = last_row_hash)));
end $$;
revoke execute on function check_firearms_register from public, anon;
