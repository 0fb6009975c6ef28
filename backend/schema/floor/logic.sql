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

-- The next shift starts with a new texted code.
create function forget_verified_phone() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update profiles set phone_mfa_verified_at = null where id = new.user_id;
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
