-- What a bank account holds follows its opening balance and the lines of its statements.

create function follow_opening_balance() returns trigger language plpgsql as $$
begin
  new.current_balance := new.opening_balance
    + case tg_op when 'UPDATE' then new.current_balance - old.opening_balance else 0 end;
  return new;
end $$;
create trigger follow_opening_balance before insert or update of opening_balance on bank_accounts
  for each row execute function follow_opening_balance();

-- Once for a whole statement: an import of a year's lines would else rewrite the account's row as often.
create function move_bank_balances() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update bank_accounts set current_balance = current_balance + moved.amount
  from (
    select bank_account_id, sum(case tg_op when 'DELETE' then -amount else amount end) as amount
    from moved_lines group by bank_account_id
  ) as moved
  where bank_accounts.id = moved.bank_account_id;
  return null;
end $$;
create trigger move_bank_balances after insert on bank_transactions referencing new table as moved_lines
  for each statement execute function move_bank_balances();
create trigger take_back_bank_balances after delete on bank_transactions referencing old table as moved_lines
  for each statement execute function move_bank_balances();

-- The first rule that fits what a bank says of a line.
create function internal.bank_rule_for(_bank_account_id uuid, _description text)
returns table (rule_id uuid, gl_account_id uuid) language sql stable set search_path = public as $$
  select rule.id, rule.gl_account_id
  from bank_rules as rule join bank_accounts as bank using (book_id)
  where bank.id = _bank_account_id and rule.is_active
    and case rule.match_type
      when 'contains' then position(lower(rule.match_value) in lower(coalesce(_description, ''))) > 0
      when 'starts_with' then starts_with(lower(coalesce(_description, '')), lower(rule.match_value))
      else lower(coalesce(_description, '')) = lower(rule.match_value)
    end
  order by rule.priority, rule.created_at
  limit 1
$$;

create function suggest_bank_account() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if new.suggested_gl_account_id is null then
    select gl_account_id, rule_id into new.suggested_gl_account_id, new.applied_rule_id
    from internal.bank_rule_for(new.bank_account_id, new.description);
  end if;
  return new;
end $$;
create trigger suggest_bank_account before insert on bank_transactions
  for each row execute function suggest_bank_account();
