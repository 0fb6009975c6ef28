-- The row of the counter stays locked until the caller's transaction ends, so a number is given out once.
create function internal.next_number(counter text) returns bigint language sql as $$
  insert into internal.number_counters as counters (name, last_number) values (counter, 1)
  on conflict (name) do update set last_number = counters.last_number + 1
  returning last_number
$$;

create function internal.padded(number bigint, digits integer) returns text language sql immutable as $$
  select lpad(number::text, greatest(digits, length(number::text)), '0')
$$;

-- Two companies may use the same branch code, and the code is all that a till sends. They then share a
-- counter: gaps do no harm, a number given twice within a branch would.
create function internal.order_number(code text, day date) returns text language sql as $$
  select code || '-' || to_char(day, 'YYYYMMDD') || '-'
    || internal.padded(internal.next_number('order ' || code || ' ' || day), 4)
  where exists (select from branches where branches.code = order_number.code)
$$;

-- Both null when no branch has the code. They answer tills without a signed-in user too.
create function generate_order_number(branch_code text) returns text
language sql volatile security definer set search_path = public as $$
  select internal.order_number(branch_code, ((now() at time zone 'UTC') + interval '2 hours')::date)
$$;

-- For sales captured later for a past day.
create function generate_order_number_for_date(branch_code text, ymd date) returns text
language sql volatile security definer set search_path = public as $$
  select 'HSD-' || internal.order_number(branch_code, ymd)
$$;

create function generate_invoice_number(p_branch_id uuid) returns text
language sql volatile security definer set search_path = public as $$
  select 'INV-' || code || '-' || internal.padded(internal.next_number('invoice ' || id), 6)
  from branches where id = p_branch_id
$$;

-- The number doesn't name the branch, so all branches of a company count on together: no two of its quotes
-- or invoices may carry the same one.
create function next_document_number(p_tenant_id uuid, p_branch_id uuid, p_doc_type text, p_prefix text)
returns text language plpgsql volatile security definer set search_path = public as $$
begin
  if auth.role() in ('anon', 'authenticated')
    and not exists (select from user_assignments where user_id = auth.uid() and customer_id = p_tenant_id)
    and not exists (
      select from user_roles where user_id = auth.uid() and role in ('super_admin', 'global_admin')
    )
  then
    raise exception 'permission denied for document numbers of this company' using errcode = '42501';
  end if;
  return p_prefix || '-' || internal.padded(
    internal.next_number('document ' || p_tenant_id || ' ' || p_doc_type || ' ' || p_prefix), 6);
end $$;
