-- All at once, for lists that are long themselves: what is asked for each row takes seconds there. Whoever may not see a row
-- learns no name by it.
create function internal.billed_parties() returns table (id uuid, name text, contact_email text, is_demo boolean)
language sql stable rows 10000 security definer set search_path = public as $$
  select id, name, contact_email, is_demo from customers
$$;

create function internal.subscriber_name(_subscription_id uuid) returns text
language plpgsql stable security definer set search_path = public as $$
begin
  return (
    select name from tenant_subscriptions as subscription join customers on customers.id = tenant_id
    where subscription.id = _subscription_id);
end $$;
