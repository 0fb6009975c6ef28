-- An operator is an administrator of every company, and may write in others' names there. An order that closes the program on
-- all tills of a company bears his own.
create function sign_forced_update() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  new.created_by := access.author();
  return new;
end $$;
create trigger sign_forced_update before insert on desktop_force_updates
  for each row when (current_user in ('anon', 'authenticated')) execute function sign_forced_update();

-- What a terminal is to install. Only the newest order that covers it counts, and only until it has told how that or a later
-- one ended: a version that fails would interrupt its cashier all day, and an old order would pull back a till that has moved
-- on. For the same reason an order doesn't reach terminals that were set up after it.
create function internal.due_desktop_update(_terminal_id uuid) returns desktop_force_updates
language sql stable set search_path = public as $$
  select due.*
  from (
    select orders.*
    from terminals
    join branches on branches.id = terminals.branch_id
    join desktop_force_updates as orders on orders.customer_id = branches.customer_id
    where terminals.id = _terminal_id
      and orders.active
      and orders.created_at > terminals.created_at
      and case
        when orders.terminal_id is not null then orders.terminal_id = terminals.id
        else orders.branch_id is null or orders.branch_id = branches.id
      end
    order by orders.created_at desc, orders.id
    limit 1
  ) as due
  where not exists (
    select
    from desktop_update_events as events
    join desktop_force_updates as followed on followed.id = events.force_update_id
    where events.terminal_id = _terminal_id
      and events.status in ('success', 'failed')
      and followed.created_at >= due.created_at)
$$;
