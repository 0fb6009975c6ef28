-- Who tries the system out, and since how many days. An address that nobody has confirmed may be somebody else's.
create view internal.trials as
select clients.id, contact_email, internal.trial_day(coalesce(current_period_start, subscription.created_at), now()) as day
from internal.clients join tenant_subscriptions as subscription on tenant_id = clients.id
where status = 'trial' and contact_email <> ''
  and not exists (select from internal.sign_ups where customer_id = clients.id and confirmed_at is null);
