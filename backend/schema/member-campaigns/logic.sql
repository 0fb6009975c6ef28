-- Who switches messages on must not send what was due long before.
create function internal.miss_due_campaigns() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update internal.push_campaigns set status = 'missed'
  where customer_id = new.customer_id and status = 'scheduled' and scheduled_at <= now();
  return null;
end $$;
create trigger miss_due_campaigns after update of marketing_push_enabled on customer_app_settings
  for each row when (new.marketing_push_enabled and not old.marketing_push_enabled)
  execute function internal.miss_due_campaigns();
