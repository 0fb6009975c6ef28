-- Journals. Screens insert the entry and then all its lines in one request, procedures do the same: the lines
-- are what posts the entry. They are refused as a whole or carried into the balances as a whole.

create function prepare_journal_entry() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  closed_period text;
begin
  select name into closed_period from fiscal_periods
  where book_id = new.book_id and is_closed and new.entry_date between start_date and end_date
  limit 1;
  if found and access.serves_company((select customer_id from accounting_books where id = new.book_id)) then
    raise exception 'The fiscal period % is closed: nothing can be posted on %', closed_period, new.entry_date
      using errcode = 'check_violation';
  end if;
  if tg_op = 'INSERT' then
    new.entry_number := 'JE-' || internal.padded(internal.next_number('journal ' || new.book_id), 6);
    new.balances_applied := false;
  end if;
  return new;
end $$;
create trigger prepare_journal_entry before insert or update of book_id, entry_date, is_posted on journal_entries
  for each row execute function prepare_journal_entry();

create function keep_own_sources() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform internal.refuse_own_source(new.source_module);
  return new;
end $$;
create trigger keep_own_sources before insert on journal_entries
  for each row when (current_user in ('anon', 'authenticated')) execute function keep_own_sources();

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
    perform apply_journal_entry_balances(entry.id);
  end loop;
  return null;
end $$;
create trigger post_journal_lines after insert on journal_lines referencing new table as new_lines
  for each statement execute function post_journal_lines();

create function post_draft_journal() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform apply_journal_entry_balances(new.id);
  return null;
end $$;
create trigger post_draft_journal after update of is_posted on journal_entries
  for each row when (new.is_posted and not old.is_posted) execute function post_draft_journal();

-- Bank accounts.

create function suggest_bank_account() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  description text := lower(coalesce(new.description, ''));
begin
  if new.suggested_gl_account_id is null then
    select rule.gl_account_id, rule.id into new.suggested_gl_account_id, new.applied_rule_id
    from bank_rules as rule
    join bank_accounts on bank_accounts.book_id = rule.book_id
    where bank_accounts.id = new.bank_account_id
      and rule.is_active
      and case rule.match_type
        when 'contains' then position(lower(rule.match_value) in description) > 0
        when 'starts_with' then starts_with(description, lower(rule.match_value))
        else description = lower(rule.match_value)
      end
    order by rule.priority, rule.created_at
    limit 1;
  end if;
  return new;
end $$;
create trigger suggest_bank_account before insert on bank_transactions
  for each row execute function suggest_bank_account();

-- Once for a whole statement: an import of a year's lines would else rewrite the account's row as often.
create function move_bank_balances() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update bank_accounts set current_balance = current_balance + moved.amount
  from (select bank_account_id, sum(amount) as amount from new_lines group by bank_account_id) as moved
  where bank_accounts.id = moved.bank_account_id;
  return null;
end $$;
create trigger move_bank_balances after insert on bank_transactions referencing new table as new_lines
  for each statement execute function move_bank_balances();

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
