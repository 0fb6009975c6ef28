-- What a claim posts: the expense without VAT, the VAT, and the payment out of the bank. A return takes input tax from lines
-- that are tagged so, and only the part of the expense that carried VAT belongs there.
create function internal.lines_of_claim(_claim expense_claims) returns jsonb language sql immutable as $$
  with claim as (
    select
      amount, vat, amount - vat as net,
      case when vat > 0 then case _claim.tax_code when 'CAP' then 'CAP' else 'INP' end end as tax_code,
      -- To the cent, VAT on all of it is less than what it comes to.
      case when vat >= round((amount - vat) * 0.15, 2) then amount - vat else round(vat / 0.15, 2) end as taxed
    from (select _claim.amount, coalesce(_claim.vat_amount, 0) as vat) as given
  )
  select jsonb_build_array(
    jsonb_build_object(
      'account_id', _claim.account_id, 'amount', taxed, 'tax_code', tax_code, 'description', _claim.description),
    jsonb_build_object('account_id', _claim.account_id, 'amount', net - taxed, 'description', _claim.description),
    jsonb_build_object('account', '1400', 'amount', vat, 'tax_code', tax_code, 'description', 'VAT Input'),
    jsonb_build_object('account', '1100', 'amount', -amount, 'description', 'Payment'))
  from claim
$$;

-- Approves or rejects a claim that waits for it; approved, it is posted in the same moment. One that was approved by mistake
-- can be rejected with a reason: its entry is reversed. Asked again it changes nothing.
create function settle_expense_claim(_claim_id uuid, _status text, _reason text default null) returns void
language plpgsql volatile security definer set search_path = public as $$
declare
  _claim expense_claims;
  _person constant uuid := access.author();
begin
  select * into _claim from expense_claims where id = _claim_id for update;
  perform internal.demand_book(_claim.book_id);
  if _status is null or _status not in ('approved', 'rejected') then
    raise exception 'A claim is approved or rejected' using errcode = 'check_violation';
  elsif _claim.status = _status then
    return;
  elsif _claim.status = 'rejected' then
    raise exception 'This claim was rejected meanwhile' using errcode = 'check_violation';
  end if;

  if _claim.status = 'approved' then
    if coalesce(trim(_reason), '') = '' then
      raise exception 'Say why the claim is rejected after all' using errcode = 'check_violation';
    end if;
    perform internal.reverse_entry(entry, _person, trim(_reason))
    from journal_entries as entry where id = _claim.journal_entry_id;
  elsif _status = 'approved' and _claim.account_id is not null then
    _claim.journal_entry_id := internal.write_journal(
      _claim.book_id,
      jsonb_build_object(
        'entry_date', _claim.expense_date, 'description', 'Expense: ' || coalesce(_claim.description, ''),
        'reference', 'EXP-' || left(_claim.id::text, 8), 'source_module', 'expense', 'source_type', 'expense_claim',
        'source_id', _claim.id, 'created_by', _person),
      internal.lines_of_claim(_claim));
  end if;
  update expense_claims set status = _status, journal_entry_id = _claim.journal_entry_id where id = _claim_id;
  perform internal.log_finance_audit(
    'finance.expense.' || _status, _claim.book_id, 'expense_claims', _claim_id,
    jsonb_strip_nulls(jsonb_build_object(
      'reference', 'EXP-' || left(_claim.id::text, 8), 'amount', _claim.amount, 'reason', nullif(trim(_reason), ''))));
end $$;
revoke execute on function settle_expense_claim from public, anon;
