-- Whoever posts holds the row of his book until he is done. So this waits for all postings under way, and those after it
-- see the new period or return and hold it in turn (`internal.shut_by`).
create function internal.await_postings(_book_id uuid) returns void language sql as $$
  select from accounting_books where id = _book_id for update
$$;

create function guard_fiscal_period_days() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _other fiscal_periods;
begin
  perform internal.await_postings(new.book_id);
  select * into _other from fiscal_periods
  where book_id = new.book_id and id <> new.id and start_date <= new.end_date and end_date >= new.start_date
  order by start_date limit 1;
  if found then
    raise exception 'These days overlap % (% to %)', _other.name, _other.start_date, _other.end_date
      using errcode = 'check_violation';
  end if;
  return null;
end $$;
create trigger guard_days after insert or update of book_id, start_date, end_date on fiscal_periods
  for each row execute function guard_fiscal_period_days();

create function note_vat_return() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _return constant vat_returns := coalesce(new, old);
begin
  perform internal.log_finance_audit(
    'finance.vat_return.' || case tg_op when 'INSERT' then 'created' when 'DELETE' then 'deleted' else new.status end,
    _return.book_id, 'vat_returns', _return.id,
    jsonb_build_object(
      'reference', format('%s to %s', _return.period_start, _return.period_end),
      'net_vat', case _return.status when 'finalised' then _return.field_20 end));
  return null;
end $$;
create trigger note_return after insert or delete on vat_returns for each row execute function note_vat_return();
create trigger note_step after update on vat_returns
  for each row when (new.status <> old.status) execute function note_vat_return();
