-- What posts when it is written tries again when it is touched. A source posts once, so it changes nothing that stands.
create trigger post_again after update of id on petty_cash_transactions
  for each row execute function post_petty_cash();
create trigger post_again after update of id on creditor_payments
  for each row execute function post_supplier_payment();

-- A day end banks cash in the books, in the name of who closed the day.
create function note_cash_banking() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  insert into audit_logs (action_type, table_name, record_id, customer_id, branch_id, user_id, new_data)
  select
    'finance.cash_banking.posted', 'journal_entries', new.id, book.customer_id, new.branch_id, new.created_by,
    jsonb_build_object('book_id', book.id, 'reference', branches.name)
  from accounting_books as book left join branches on branches.id = new.branch_id
  where book.id = new.book_id;
  return null;
end $$;
create trigger note_cash_banking after insert on journal_entries
  for each row when (new.source_module = 'cash_banking' and new.reverses_id is null)
  execute function note_cash_banking();
