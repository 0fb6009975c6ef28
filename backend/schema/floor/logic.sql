create trigger touch_updated_at before update on reservations
  for each row execute function touch_updated_at();
create trigger fill_tenant before insert on staff_attendance
  for each row execute function fill_tenant_from_branch();

create function finish_shift() returns trigger language plpgsql as $$
begin
  new.status := 'clocked_out';
  new.hours_worked := coalesce(
    new.hours_worked,
    round(extract(epoch from new.clock_out - new.clock_in) / 3600, 2)
  );
  return new;
end $$;
create trigger finish_shift before insert or update on staff_attendance
  for each row when (new.clock_out is not null) execute function finish_shift();

-- The next shift starts with a new texted code. Whoever has only trained may be in the middle of a real one.
create function forget_verified_phone() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update profiles set phone_mfa_verified_at = null
  where id = new.user_id and not exists (select from customers where id = new.tenant_id and is_demo);
  return null;
end $$;
create trigger forget_verified_phone after update on staff_attendance
  for each row when (old.clock_out is null and new.clock_out is not null)
  execute function forget_verified_phone();

create function prepare_waiter_tip() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if not exists (select from profiles where id = new.waiter_id) then new.waiter_id := null; end if;
  return new;
end $$;
create trigger prepare_waiter_tip before insert on waiter_tips
  for each row execute function prepare_waiter_tip();

-- Guests who have gone leave a table free, reserved, to be cleaned or closed.
create function internal.is_seated(_status text) returns boolean language sql immutable as $$
  select _status not in ('available', 'reserved', 'cleaning', 'closed')
$$;

create function internal.demand_no_open_order(_table pos_tables) returns void
language plpgsql set search_path = public as $$
begin
  if exists (select from internal.orders_at(_table)) then
    raise exception 'Table % has an open order', _table.table_number using errcode = 'check_violation';
  end if;
end $$;

create function internal.demand_empty_table(_table pos_tables) returns void
language plpgsql set search_path = public as $$
begin
  -- A branch that is deleted takes its tables along.
  if not exists (select from branches where id = _table.branch_id and deleting_since is null) then return; end if;
  perform internal.demand_no_open_order(_table);
  if internal.is_seated(_table.status) then
    raise exception 'Guests are seated at table %', _table.table_number using errcode = 'check_violation';
  end if;
end $$;

-- Tills find an order by its table. With guests there, a table keeps its number and its floor, and isn't free. It is asked
-- before it is deleted: afterwards its orders have forgotten it.
create function keep_table_in_use() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if tg_op = 'DELETE' then
    perform internal.demand_empty_table(old);
    return old;
  end if;
  if (new.branch_id, new.table_number) <> (old.branch_id, old.table_number)
    or old.floor_plan_id is not null and new.floor_plan_id is distinct from old.floor_plan_id then
    perform internal.demand_empty_table(old);
  end if;
  if new.status = 'available' and old.status <> 'available' then perform internal.demand_no_open_order(old); end if;
  return null;
end $$;
create trigger keep_table_in_use before delete on pos_tables
  for each row execute function keep_table_in_use();
create trigger keep_changed_table_in_use after update of branch_id, table_number, floor_plan_id, status on pos_tables
  for each row execute function keep_table_in_use();
