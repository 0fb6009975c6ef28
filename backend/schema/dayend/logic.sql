create trigger touch_updated_at before update on cash_register_sessions
  for each row execute function touch_updated_at();

create trigger fill_tenant before insert on branch_trading_schedules
  for each row execute function fill_tenant_from_branch();
create trigger fill_tenant before insert on trading_day_overrides
  for each row execute function fill_tenant_from_branch();
create trigger fill_tenant before insert on terminal_shift_closures
  for each row execute function fill_tenant_from_branch();
create trigger fill_tenant before insert on day_end_closures
  for each row execute function fill_tenant_from_branch();
create trigger fill_tenant before insert on day_end_closure_tombstones
  for each row execute function fill_tenant_from_branch();
create trigger fill_tenant before insert on day_end_audit_log
  for each row execute function fill_tenant_from_branch();
create trigger stamp_created_at before insert on day_end_audit_log
  for each row when (current_user in ('anon', 'authenticated')) execute function stamp_created_at();
create trigger fill_tenant before insert on late_sales_reconciliation_queue
  for each row execute function fill_tenant_from_branch();
create trigger fill_tenant before insert on hdc_sessions
  for each row execute function fill_tenant_from_branch();

-- Without its till nobody is asked for the cash in a drawer. A shift that nobody closed in a week is nobody's.
create function keep_open_drawer() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if pg_trigger_depth() = 1 and not access.is_server() and exists (
    select from cash_register_sessions
    where terminal_id = old.id and status = 'open' and opened_at > now() - interval '7 days')
  then
    raise exception 'The drawer of % has not been counted yet. Deactivate the terminal, and delete it after the count.',
      old.terminal_code using errcode = '23514';
  end if;
  return old;
end $$;
create trigger keep_open_drawer before delete on terminals
  for each row execute function keep_open_drawer();

-- Closing a day and taking its closure back wait for each other. Neither would else see what the other writes.
create function internal.lock_day_end(_branch_id uuid) returns void language sql as $$
  select pg_advisory_xact_lock(hashtextextended('day end ' || _branch_id, 0))
$$;

-- Sales and counted drawers don't wait for each other, but a day end waits for those under way, and they for it: what
-- is written while it adds up would be in no day end, and nobody would be told that it came late.
create function internal.join_trading_day(_branch_id uuid) returns void language sql as $$
  select pg_advisory_xact_lock_shared(hashtextextended('day end ' || _branch_id, 0))
$$;

create function admit_day_end_closure() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform internal.lock_day_end(new.branch_id);

  -- A device that was offline may still hold a day end that was removed since. Its insert succeeds without
  -- a row, which tells the device to drop its copy.
  if exists (
    select from day_end_closure_tombstones as removed
    where removed.branch_id = new.branch_id
      and removed.trading_date = new.trading_date
      and (
        removed.closure_id = new.id
        or removed.client_closure_id = new.client_closure_id
        or coalesce(new.closed_at, new.created_at) <= removed.created_at
      )
  ) then
    return null;
  end if;

  -- Nor may a colleague who was deleted meanwhile hold it back for ever.
  new.closed_by := internal.known_staff(new.closed_by, new.branch_id);

  -- Branch and day are unique, so a reopened closure makes way for the new one and leaves its figures here.
  with reopened as (
    delete from day_end_closures
    where branch_id = new.branch_id and trading_date = new.trading_date and status = 'reopened'
    returning *
  )
  insert into day_end_audit_log (tenant_id, branch_id, trading_date, action, performed_by, notes, metadata)
  select tenant_id, branch_id, trading_date, 'replaced', new.closed_by, reopen_reason, to_jsonb(reopened)
  from reopened;
  return new;
end $$;
create trigger admit_day_end_closure before insert on day_end_closures
  for each row execute function admit_day_end_closure();

-- A till that was offline sends sales of a day that was counted without them. They are never merged into it
-- silently: a manager decides. What was sold after the close belongs to the next day end, which may have been made
-- without it too.
create function report_late_sale() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform internal.join_trading_day(new.branch_id);
  insert into late_sales_reconciliation_queue (
    branch_id, terminal_id, terminal_label, original_trading_date, sale_id, client_sale_id, amount,
    payment_method, reason
  )
  select
    new.branch_id, new.terminal_id, (select terminal_code from terminals where id = new.terminal_id),
    counted.trading_date, new.id, new.client_sale_id, new.total_amount, new.payment_method,
    'Arrived after the day was closed'
  from day_end_closures as own
  cross join lateral (
    select trading_date from day_end_closures as closure
    where closure.branch_id = new.branch_id
      and closure.status <> 'reopened'
      and (closure.trading_date > own.trading_date
        or closure.id = own.id and (new.created_at <= closure.closed_at or new.is_historical_capture))
    order by trading_date limit 1
  ) as counted
  where own.branch_id = new.branch_id
    and (own.trading_date = new.trading_date or new.trading_date = any (own.covered_dates))
    and own.status <> 'reopened'
    and not exists (select from late_sales_reconciliation_queue where sale_id = new.id);
  return null;
end $$;
create trigger report_late_sale after update of order_status on sales
  for each row
  when (new.order_status = 'completed' and old.order_status <> 'completed' and new.payment_status <> 'voided'
    and not new.is_historical)
  execute function report_late_sale();

create function remember_cleared_shift() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  -- A device knows a row that no device has made by its id. With its branch gone, it has no copy to bring back.
  insert into internal.cleared_shift_closures
  select coalesce(old.client_closure_id, old.id::text) from branches where id = old.branch_id and deleting_since is null
  on conflict do nothing;
  return null;
end $$;
create trigger remember_cleared_shift after delete on terminal_shift_closures
  for each row execute function remember_cleared_shift();

-- As with day ends: the insert succeeds without a row, which tells the device to drop its copy.
create function admit_shift_closure() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if exists (
    select from internal.cleared_shift_closures where client_closure_id = new.client_closure_id
  ) then
    return null;
  end if;
  if not exists (
    select from terminals
    join branches as theirs on theirs.id = terminals.branch_id
    join branches as ours using (customer_id)
    where terminals.id = new.terminal_id and ours.id = new.branch_id
  ) then
    new.terminal_id := null;
  end if;
  new.closed_by := internal.known_staff(new.closed_by, new.branch_id);
  return new;
end $$;
create trigger admit_shift_closure before insert on terminal_shift_closures
  for each row execute function admit_shift_closure();

-- A drawer that was closed, and a colleague's open one, are evidence: only managers of the branch correct them.
create function keep_drawer() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if (old.status = 'open' and old.user_id = access.caller()) is not true
    and not old.branch_id = any (access.branches('manager')) then
    raise exception 'permission denied: only a manager changes this drawer' using errcode = '42501';
  end if;
  return null;
end $$;
create trigger _drawer after update on cash_register_sessions
  for each row when (current_user in ('anon', 'authenticated')) execute function keep_drawer();

-- Managers write these rows too, but not which day end has banked a drawer, nor that a day end is settled.
create function keep_settlement() returns trigger language plpgsql as $$
begin
  if tg_table_name = 'day_end_closures' then
    new.settled_at := case tg_op when 'UPDATE' then old.settled_at end;
  elsif tg_op = 'UPDATE' then
    new.day_end_id := old.day_end_id;
  -- That of another company is refused where all such references are.
  elsif exists (select from day_end_closures where id = new.day_end_id and branch_id = new.branch_id) then
    new.day_end_id := null;
  end if;
  return new;
end $$;
create trigger keep_settlement before insert or update on terminal_shift_closures
  for each row when (current_user in ('anon', 'authenticated')) execute function keep_settlement();
create trigger keep_settlement before insert or update on day_end_closures
  for each row when (current_user in ('anon', 'authenticated')) execute function keep_settlement();
