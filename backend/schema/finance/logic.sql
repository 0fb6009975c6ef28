-- Journals. `internal.write_journal` writes an entry and then all its lines: the lines are what posts it. They are refused as
-- a whole or carried into the balances as a whole.

create function number_journal_entry() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  new.entry_number := 'JE-' || internal.padded(internal.next_number('journal ' || new.book_id), 6);
  new.balances_applied := false;
  return new;
end $$;
create trigger number_entry before insert on journal_entries for each row execute function number_journal_entry();

create function post_journal_lines() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  entry record;
begin
  for entry in
    select id, entry_number, balances_applied from journal_entries
    where id in (select journal_entry_id from new_lines) and is_posted
  loop
    if entry.balances_applied then
      raise exception 'Journal entry % is posted already and takes no more lines', entry.entry_number
        using errcode = 'check_violation';
    end if;
    perform internal.apply_journal_entry_balances(entry.id);
  end loop;
  return null;
end $$;
create trigger post_journal_lines after insert on journal_lines referencing new table as new_lines
  for each statement execute function post_journal_lines();

create function post_draft_journal() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform internal.apply_journal_entry_balances(new.id);
  return null;
end $$;
create trigger post_draft_journal after update of is_posted on journal_entries
  for each row when (new.is_posted and not old.is_posted) execute function post_draft_journal();

-- The chart. What was posted to an account was posted to what it was then, and the system finds some accounts by their codes.
create function begin_account() returns trigger language plpgsql as $$
begin
  new.balance := 0;
  return new;
end $$;
create trigger begin_account before insert on accounts for each row execute function begin_account();

create function guard_account() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if exists (select from journal_lines where account_id = old.id) and (
    (new.book_id, new.account_type) <> (old.book_id, old.account_type)
    or new.sub_type = 'header' and old.sub_type is distinct from 'header'
    or new.account_code <> old.account_code and internal.relies_on_account(old.account_code)) then
    raise exception 'Account % has entries: it keeps its type, takes lines and, where the system posts to it, keeps its code',
      old.account_code using errcode = 'check_violation';
  end if;
  return null;
end $$;
create trigger guard_account after update of book_id, account_type, sub_type, account_code on accounts
  for each row execute function guard_account();

-- The chart is drawn from its headings down: what stands below itself, or in another book, would be missing.
create function guard_account_place() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if exists (
    with recursive above as (
      select id, parent_id, book_id from accounts where id = new.parent_id
      union
      select accounts.id, accounts.parent_id, accounts.book_id from above join accounts on accounts.id = above.parent_id
    )
    select from above where id = new.id or book_id <> new.book_id
  ) then
    raise exception 'Account % can''t stand below itself or in another book', new.account_code
      using errcode = 'check_violation';
  end if;
  return null;
end $$;
create trigger guard_place after insert or update of parent_id, book_id on accounts
  for each row when (new.parent_id is not null) execute function guard_account_place();

-- A closed period stays as it is until somebody opens it, and that is written down.
create function guard_fiscal_period() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if old.is_closed and (new.book_id, new.start_date, new.end_date) <> (old.book_id, old.start_date, old.end_date) then
    raise exception '% is closed: reopen it before you change its dates', old.name using errcode = 'check_violation';
  end if;
  if new.is_closed <> old.is_closed then
    perform internal.log_finance_audit(
      case when new.is_closed then 'finance.period.closed' else 'finance.period.reopened' end, new.book_id,
      'fiscal_periods', new.id, jsonb_build_object('reference', new.name));
  end if;
  return null;
end $$;
create trigger guard_period after update on fiscal_periods for each row execute function guard_fiscal_period();

create function move_petty_cash() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _movement constant petty_cash_transactions := coalesce(new, old);
begin
  update petty_cash_accounts
  set current_balance = current_balance
    + case when _movement.transaction_type = 'expense' then -_movement.amount else _movement.amount end
    * case tg_op when 'DELETE' then -1 else 1 end
  where id = _movement.petty_cash_account_id;
  return null;
end $$;
create trigger move_petty_cash after insert or delete on petty_cash_transactions
  for each row execute function move_petty_cash();

-- Account 1020 is what the boxes hold. What fills one comes from the bank, unless a drawer has given it. Then the money has
-- moved, and a till can't be refused: what the books can't take is noted.
create function post_petty_cash() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _is_payout constant boolean := exists (select from drawer_payouts where id = new.id);
  _box petty_cash_accounts;
  _other jsonb;
begin
  select * into _box from petty_cash_accounts where id = new.petty_cash_account_id;
  _other := case
    when new.transaction_type <> 'expense' then jsonb_build_object(
      'account', case when _is_payout then '1010' else '1100' end)
    when new.expense_account_id is null then jsonb_build_object('account', '6800')
    else jsonb_build_object('account_id', new.expense_account_id)
  end;
  perform internal.write_journal(
    _box.book_id,
    jsonb_build_object(
      'entry_date', internal.day_of(new.transaction_date), 'description', concat_ws(': ', _box.name, new.description),
      'reference', new.receipt_number, 'source_module', 'petty_cash', 'source_type', new.transaction_type,
      'source_id', new.id, 'created_by', new.created_by),
    jsonb_build_array(
      internal.account_of_box(_box) || jsonb_build_object(
        'amount', case new.transaction_type when 'expense' then -new.amount else new.amount end),
      _other || jsonb_build_object(
        'amount', case new.transaction_type when 'expense' then new.amount else -new.amount end)));
  return null;
exception
  when others then
    if not _is_payout then raise; end if;
    perform internal.note_unposted('petty_cash', new.id::text, sqlstate, sqlerrm);
    return null;
end $$;
create trigger post_petty_cash after insert on petty_cash_transactions
  for each row execute function post_petty_cash();

-- A new box is filled from the bank.
create function post_new_box() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform internal.write_journal(
    new.book_id,
    jsonb_build_object(
      'description', 'Float of ' || new.name, 'source_module', 'petty_cash', 'source_type', 'float', 'source_id', new.id,
      'created_by', access.author()),
    jsonb_build_array(
      internal.account_of_box(new) || jsonb_build_object('amount', new.current_balance),
      jsonb_build_object('account', '1100', 'amount', -new.current_balance)));
  return null;
end $$;
create trigger post_new_box after insert on petty_cash_accounts for each row execute function post_new_box();

-- A sale posts when its transaction ends: an upload of many would else hold the company's accounts all the while.
create function post_sale_at_last() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform internal.try_to_post_sale(new.id);
  return null;
end $$;
create constraint trigger post_sale after update of order_status, payment_status, payment_method on sales
  deferrable initially deferred
  for each row
  when (new.order_status = 'completed' and (old.order_status, old.payment_status, old.payment_method)
    is distinct from (new.order_status, new.payment_status, new.payment_method))
  execute function post_sale_at_last();

-- A sale that has changed is noted without a reason, and posts once all else is done: whoever holds the numbers of a book must
-- not wait for those of a sale.
create function post_noted_sale() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  delete from internal.unposted_sources
  where source_module = new.source_module and source_id = new.source_id and reason is null;
  if found then perform internal.try_to_post_sale(new.source_id::uuid); end if;
  return null;
end $$;
create constraint trigger post_noted_sale after insert or update on internal.unposted_sources
  deferrable initially deferred
  for each row when (new.reason is null and new.source_module = 'pos_sale')
  execute function post_noted_sale();
