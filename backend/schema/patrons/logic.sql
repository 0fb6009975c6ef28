create trigger touch_updated_at before update on patron_wallet_topups
  for each row execute function touch_updated_at();
create trigger touch_updated_at before update on patron_support_tickets
  for each row execute function touch_updated_at();

-- What a patron owes moves here alone. Two tills that charge one account at the same moment wait for each other:
-- each would else add to the balance that it had read, and one charge would be lost.
create function book_account_movement() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  account patron_accounts;
begin
  select * into account from patron_accounts where id = new.account_id for no key update;
  if not access.serves_company(account.customer_id) then return new; end if;
  if new.transaction_type = 'charge' then
    -- Before the limit is looked at, which the first charge may have used up.
    if exists (
      select from patron_account_transactions
      where reference = new.reference and transaction_type = 'charge'
    ) then
      raise exception 'duplicate key: % was charged before', new.reference using errcode = 'unique_violation';
    end if;
    if account.status <> 'active' then
      raise exception 'Account is %', account.status;
    end if;
    if account.credit_limit > 0 and account.balance + new.amount > account.credit_limit then
      raise exception 'Over credit limit (R%)', account.credit_limit using errcode = 'check_violation';
    end if;
  end if;
  new.balance_after := account.balance + new.amount;
  update patron_accounts set balance = new.balance_after where id = new.account_id;
  return new;
end $$;
create trigger book_account_movement before insert on patron_account_transactions
  for each row execute function book_account_movement();

create function keep_loyalty_rates() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  insert into internal.former_loyalty_rates (customer_id, program_type, points_per_dollar, item_points_earn)
  values (old.customer_id, old.program_type, old.points_per_dollar, old.item_points_earn);
  return null;
end $$;
create trigger keep_loyalty_rates after update on loyalty_settings
  for each row when (
    (old.program_type, old.points_per_dollar, old.item_points_earn)
    is distinct from (new.program_type, new.points_per_dollar, new.item_points_earn))
  execute function keep_loyalty_rates();
