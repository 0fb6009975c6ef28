-- What a client owes on his open invoices, with VAT.
create function internal.client_outstanding(_client_id uuid) returns numeric
language sql stable set search_path = public as $$
  select coalesce(sum(total_amount - amount_paid), 0)
  from sales_invoices
  where customer_id = _client_id and voided_at is null and total_amount > amount_paid
$$;
