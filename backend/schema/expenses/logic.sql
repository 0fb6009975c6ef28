-- Who claims an expense, touches a box or pays a supplier is whoever writes it down.
create function sign_expense() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  new.created_by := coalesce(access.author(), new.created_by);
  return new;
end $$;
create trigger sign_expense before insert on expense_claims for each row execute function sign_expense();
create trigger sign_expense before insert on petty_cash_transactions for each row execute function sign_expense();
create trigger sign_expense before insert on creditor_payments for each row execute function sign_expense();

create function begin_expense_claim() returns trigger language plpgsql as $$
begin
  new.status := 'pending';
  new.journal_entry_id := null;
  return new;
end $$;
create trigger begin_claim before insert on expense_claims for each row execute function begin_expense_claim();
