-- What a client's card says of his account; nothing to whoever may not see the company's debtors.
create function internal.card_balance(_client_id uuid, _tenant_id uuid) returns numeric
language sql stable security definer set search_path = public as $$
  select internal.client_outstanding(_client_id) where access.is_server() or access.keeps_company(_tenant_id)
$$;

-- What he has bought in all, without what was credited.
create function internal.card_turnover(_client_id uuid, _tenant_id uuid) returns numeric
language sql stable security definer set search_path = public as $$
  select coalesce(sum(amount), 0) from internal.client_entries(_client_id)
  where ended is null and type <> 'payment'
  having access.is_server() or access.keeps_company(_tenant_id)
$$;
