-- A branch takes its terminals, goods and tables along, wherever it is switched. What was off before it stays off when the
-- branch comes back, and guests who still sit there keep their table with their order.
create function switch_with_branch() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if new.is_active then
    update terminals set is_active = true, off_with_branch = false where branch_id = new.id and off_with_branch;
    update branch_products set is_available = true, off_with_branch = false where branch_id = new.id and off_with_branch;
    -- One that took an order all the same is not closed any more.
    update pos_tables set
      status = case status when 'closed' then 'available' else status end, off_with_branch = false
    where branch_id = new.id and off_with_branch;
  else
    update terminals set is_active = false, off_with_branch = true where branch_id = new.id and is_active;
    update branch_products set is_available = false, off_with_branch = true where branch_id = new.id and is_available;
    update pos_tables set status = 'closed', off_with_branch = true
    where branch_id = new.id and status in ('available', 'cleaning');
  end if;
  return null;
end $$;
create trigger switch_with_branch after update of is_active on branches
  for each row when (old.is_active <> new.is_active) execute function switch_with_branch();
