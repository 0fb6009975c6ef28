create trigger touch_updated_at before update on approval_requests
  for each row execute function touch_updated_at();
create trigger touch_updated_at before update on bi_report_recipient_groups
  for each row execute function touch_updated_at();

-- A new store can sell at once. Nobody is shown a password for this terminal: its user resets it.
create function add_first_terminal() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  insert into terminals (branch_id, terminal_code) values (new.id, new.code || '-T1');
  return null;
end $$;
create trigger add_first_terminal after insert on branches
  for each row execute function add_first_terminal();

-- The editor saves settings by terminal, a till reads them by branch.
create function fill_branch_from_terminal() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  select branch_id into new.branch_id from terminals where id = new.terminal_id;
  return new;
end $$;
create trigger fill_branch_from_terminal before insert or update on terminal_settings
  for each row execute function fill_branch_from_terminal();
