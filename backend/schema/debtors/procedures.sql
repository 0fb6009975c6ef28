-- What clients owe as at any day, and what they are told of it. A document counts from its own day until it was voided.

-- As at today everything counts that there is, also what bears a later date: then each sum is `internal.client_outstanding`.
create function internal.last_day_as_at(_as_of date) returns date language sql stable as $$
  select case when _as_of >= internal.day_of(now()) then 'infinity' else _as_of end
$$;

create function internal.demand_debtors(_tenant_id uuid) returns void language plpgsql stable as $$
begin
  -- A client has one account with the company, whoever sold to him.
  if not access.is_server() and access.keeps_company(_tenant_id) is not true then
    raise exception 'You have no right to see what the clients of this company owe' using errcode = '42501';
  end if;
end $$;

-- A voided credit note has counted until then. A draft has no number, and never did.
create function internal.was_posted(_note credit_notes) returns boolean language sql immutable as $$
  select _note.status = 'cancelled' and _note.credit_note_number is not null
$$;

-- Who owes how much for how long: an open invoice a row, and money on account and credits without an invoice as rows below
-- zero. One value, for a reply of rows ends at 1,000 and would forget clients. Money has no branch, so one branch's ageing is
-- that of its invoices and credits.
create function get_ar_aging(p_tenant_id uuid, p_branch_id uuid default null, p_as_of date default null) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  _as_of constant date := coalesce(p_as_of, internal.day_of(now()));
  _until constant date := internal.last_day_as_at(_as_of);
  _books constant uuid[] := array(select id from accounting_books where customer_id = p_tenant_id);
begin
  perform internal.demand_debtors(p_tenant_id);
  return (
    with credit as materialized (
      select customer_id, branch_id, original_invoice_id, credit_note_number, amount
      from credit_notes as note
      where book_id = any (_books) and credit_date <= _until
        and (status = 'posted' or internal.was_posted(note) and internal.day_of(voided_at) > _until)
    ), credited as (
      select original_invoice_id, sum(amount) as amount from credit group by original_invoice_id
    ), paid as (
      select share.invoice_id, sum(share.amount) as amount
      from payment_allocations as share join payments_received as payment on payment.id = payment_id
      where book_id = any (_books) and payment_date <= _until
      group by share.invoice_id
    ), invoice as materialized (
      select
        id, customer_id, invoice_number, total_amount, coalesce(paid.amount, 0) as amount_paid,
        coalesce(credited.amount, 0) as credits_applied, greatest(_as_of - coalesce(due_date, invoice_date), 0) as days_overdue
      from sales_invoices left join paid on paid.invoice_id = id left join credited on original_invoice_id = id
      where book_id = any (_books) and invoice_date <= _until
        and (voided_at is null or internal.day_of(voided_at) > _until)
        and (p_branch_id is null or branch_id = p_branch_id)
    ), owed as (
      select
        customer_id, invoice_number as reference, total_amount, amount_paid, credits_applied,
        total_amount - amount_paid - credits_applied as balance, days_overdue
      from invoice where total_amount <> amount_paid + credits_applied
      union all
      select customer_id, credit_note_number, 0, 0, 0, -amount, 0
      from credit
      where not exists (select from invoice where id = original_invoice_id)
        and (p_branch_id is null or branch_id = p_branch_id)
      union all
      select customer_id, 'On account', 0, 0, 0, sum(spent), 0
      from (
        select customer_id, -amount as spent from payments_received where book_id = any (_books) and payment_date <= _until
        union all
        select customer_id, amount_paid from invoice where amount_paid <> 0
      ) as money
      where p_branch_id is null
      group by customer_id having sum(spent) <> 0
    )
    select coalesce(jsonb_agg(jsonb_build_object(
      'customer_id', client.id, 'customer_name', client.name, 'reference', reference, 'total_amount', total_amount,
      'amount_paid', amount_paid, 'credits_applied', credits_applied, 'balance', balance, 'days_overdue', days_overdue,
      'bucket', case
        when days_overdue = 0 or balance < 0 then 'current'
        when days_overdue <= 30 then 'days30'
        when days_overdue <= 60 then 'days60'
        when days_overdue <= 90 then 'days90'
        else 'days120'
      end)), '[]')
    from owed left join fin_customers as client on client.id = owed.customer_id
  );
end $$;
revoke execute on function get_ar_aging from public, anon;

-- The documents of a client's account: what each adds to what he owes, from when, and until when.
create function internal.client_entries(_client_id uuid)
returns table (began date, ended date, type text, reference text, amount numeric, written_at timestamptz)
language sql stable set search_path = public as $$
  select invoice_date, internal.day_of(voided_at), 'invoice', invoice_number, total_amount, created_at
  from sales_invoices where customer_id = _client_id
  union all
  select credit_date, internal.day_of(voided_at), 'credit note', credit_note_number, -amount, created_at
  from credit_notes as note where customer_id = _client_id and (status = 'posted' or internal.was_posted(note))
  union all
  select payment_date, null, 'payment', coalesce(nullif(reference, ''), method), -amount, created_at
  from payments_received where customer_id = _client_id
$$;

-- A client's account from the first of the month up to a day. The statement as at that day is written anew for as long as nobody
-- has mailed it; a mailed one that still says the same is his statement.
create function fn_generate_customer_statement(p_tenant_id uuid, p_debtor_id uuid, p_as_of date default null) returns uuid
language plpgsql volatile security definer set search_path = public as $$
declare
  _as_of constant date := coalesce(p_as_of, internal.day_of(now()));
  _until constant date := internal.last_day_as_at(_as_of);
  _first constant date := date_trunc('month', _as_of);
  _new client_statements;
  _id uuid;
begin
  perform internal.demand_debtors(p_tenant_id);
  -- Two people who run the statements write one for each client.
  perform from fin_customers where id = p_debtor_id and tenant_id = p_tenant_id for no key update;
  if not found then raise exception 'This client no longer exists.' using errcode = 'no_data_found'; end if;

  select coalesce(sum(amount), 0) into _new.opening_balance
  from internal.client_entries(p_debtor_id) where began < _first and (ended is null or ended >= _first);
  with line as (
    select began as day, type, reference, amount, written_at
    from internal.client_entries(p_debtor_id)
    where began between _first and _until and (ended is null or ended > _until)
    union all
    -- It stood on an earlier statement.
    select ended, type, concat_ws(' ', reference, '(void)'), -amount, written_at
    from internal.client_entries(p_debtor_id)
    where began < _first and ended between _first and _until
  )
  select
    coalesce(sum(amount) filter (where type <> 'payment'), 0), coalesce(-sum(amount) filter (where type = 'payment'), 0),
    coalesce(jsonb_agg(jsonb_build_object(
      'date', day, 'type', type, 'reference', reference, 'amount', case type when 'payment' then -amount else amount end
    ) order by day, written_at, reference), '[]')
  into _new.total_invoiced, _new.total_paid, _new.line_items
  from line;
  _new.closing_balance := _new.opening_balance + _new.total_invoiced - _new.total_paid;

  select id into _id from client_statements
  where debtor_id = p_debtor_id and statement_date = _as_of and emailed_at is not null
    and opening_balance = _new.opening_balance and line_items = _new.line_items
  order by emailed_at desc limit 1;
  if found then return _id; end if;
  update client_statements set
    opening_balance = _new.opening_balance, total_invoiced = _new.total_invoiced, total_paid = _new.total_paid,
    closing_balance = _new.closing_balance, line_items = _new.line_items, created_at = now()
  where debtor_id = p_debtor_id and statement_date = _as_of and emailed_at is null
  returning id into _id;
  if found then return _id; end if;
  insert into client_statements (
    tenant_id, debtor_id, statement_date, opening_balance, total_invoiced, total_paid, closing_balance, line_items)
  values (
    p_tenant_id, p_debtor_id, _as_of, _new.opening_balance, _new.total_invoiced, _new.total_paid, _new.closing_balance,
    _new.line_items)
  returning id into _id;
  return _id;
end $$;
revoke execute on function fn_generate_customer_statement from public, anon;

-- What a client owes in all, and how much of his money waits to be spread over invoices. A store's manager is told as well:
-- he bills him, and an invoice beyond the limit is refused with that sum.
create function client_account(p_client_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  if not access.is_server() and not exists (
    select from fin_customers
    where id = p_client_id and tenant_id = any (access.tenants('manager', '{manage_finance}'))
  ) then
    raise exception 'You have no right to see what this client owes' using errcode = '42501';
  end if;
  return jsonb_build_object(
    'outstanding', internal.client_outstanding(p_client_id),
    'on_account', (
      select coalesce(sum(amount - coalesce((
        select sum(amount) from payment_allocations where payment_id = payments_received.id), 0)), 0)
      from payments_received where customer_id = p_client_id));
end $$;
revoke execute on function client_account from public, anon;

-- All that stands on a client's account, the latest first, each with what he owed after it. One value, for a reply of rows ends
-- at 1,000 and the balance of the rest would be wrong.
create function client_activity(p_client_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform internal.demand_debtors((select tenant_id from fin_customers where id = p_client_id));
  return (
    select coalesce(jsonb_agg(to_jsonb(entry) order by id::integer desc), '[]')
    from (
      select
        (row_number() over account)::text as id, began as day, type, reference, amount, sum(amount) over account as balance
      from internal.client_entries(p_client_id)
      where ended is null
      -- What is bought and paid on one day was bought first.
      window account as (order by began, type = 'payment', written_at, reference rows unbounded preceding)
    ) as entry
  );
end $$;
revoke execute on function client_activity from public, anon;

-- The figures over a book's debtors. What is due today is not overdue yet.
create function debtor_totals(p_book_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  _tenant_id constant uuid := (select customer_id from accounting_books where id = p_book_id);
begin
  perform internal.demand_debtors(_tenant_id);
  return (
    select jsonb_build_object(
      'outstanding', invoiced
        - (select coalesce(sum(amount), 0) from payments_received where book_id = p_book_id)
        - (select coalesce(sum(amount), 0) from credit_notes where book_id = p_book_id and status = 'posted'),
      'overdue', overdue,
      'clients', (
        select count(*) from fin_customers
        where tenant_id = _tenant_id and is_active and (book_id = p_book_id or book_id is null)))
    from (
      select
        coalesce(sum(total_amount), 0) as invoiced,
        count(*) filter (where due_date < internal.day_of(now()) and total_amount > amount_paid) as overdue
      from sales_invoices where book_id = p_book_id and voided_at is null
    ) as invoice
  );
end $$;
revoke execute on function debtor_totals from public, anon;
