-- Approved leave counts against the cycle in which it starts, also when it ends in the next one.
create function book_leave_days() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if tg_op <> 'INSERT' and old.status = 'approved' then
    update hr_leave_balances set taken_days = taken_days - old.total_days
    where employee_id = old.employee_id
      and leave_type_id = old.leave_type_id
      and old.start_date between cycle_start_date and cycle_end_date;
  end if;
  if tg_op <> 'DELETE' and new.status = 'approved' then
    update hr_leave_balances set taken_days = taken_days + new.total_days
    where employee_id = new.employee_id
      and leave_type_id = new.leave_type_id
      and new.start_date between cycle_start_date and cycle_end_date;
  end if;
  return null;
end $$;
create trigger book_leave_days
  after insert or delete or update of status, total_days, employee_id, leave_type_id, start_date
  on hr_leave_requests for each row execute function book_leave_days();

create function copy_annual_leave_balance() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  employee uuid := case tg_op when 'DELETE' then old.employee_id else new.employee_id end;
begin
  update hr_employees set annual_leave_balance = (
    select balance_days
    from hr_leave_balances join hr_leave_types on hr_leave_types.id = leave_type_id
    where employee_id = employee and category = 'annual' and cycle_start_date <= current_date
    order by cycle_start_date desc
    limit 1
  )
  where id = employee;
  return null;
end $$;
create trigger copy_annual_leave_balance after insert or update or delete on hr_leave_balances
  for each row execute function copy_annual_leave_balance();

-- The equity returns count employees by level. Positions call the fourth level "skilled", the returns
-- "skilled_technical".
create function internal.equity_level(position_level text) returns text language sql immutable as $$
  select case position_level when 'skilled' then 'skilled_technical' else position_level end
$$;

create function fill_occupational_level() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if new.position_id is not null then
    select internal.equity_level(occupational_level) into new.occupational_level
    from hr_positions where id = new.position_id;
  end if;
  return new;
end $$;
create trigger fill_occupational_level before insert or update of position_id on hr_employees
  for each row execute function fill_occupational_level();

create function pass_on_occupational_level() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update hr_employees set occupational_level = internal.equity_level(new.occupational_level)
  where position_id = new.id;
  return null;
end $$;
create trigger pass_on_occupational_level after update of occupational_level on hr_positions
  for each row execute function pass_on_occupational_level();
