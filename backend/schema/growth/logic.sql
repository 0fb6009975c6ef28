-- Every company is a debtor of the operator from its first day; where it only trains, nobody owes anything.
create function add_debtor_billing_profile() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  insert into debtor_billing_profiles (tenant_id, debtor_code)
  values (new.id, 'DEB-' || internal.padded(internal.next_number('debtor'), 6));
  return null;
end $$;
create trigger add_debtor_billing_profile after insert on customers
  for each row when (not new.is_demo) execute function add_debtor_billing_profile();

-- A company pays for an add-on from the day on which it is switched on until it is switched off, and writes both itself.
create function time_addon() returns trigger language plpgsql as $$
begin
  if tg_op = 'INSERT' then
    new.created_at := now();
  elsif new.deactivated_at is not null then
    new.deactivated_at := now();
  end if;
  return new;
end $$;
create trigger time_addon before insert or update on tenant_subscription_addons
  for each row when (current_user in ('anon', 'authenticated')) execute function time_addon();

-- One that was taken back keeps the time of its publication: when it is published again, everybody has heard of it.
create function publish_release() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if tg_op = 'INSERT' or old.published_at is null then
    perform internal.notify_people(new.id, new.title, new.summary, 'release', '/changelog');
  end if;
  new.published_at := now();
  return new;
end $$;
create trigger publish_release before insert on releases
  for each row when (new.is_published) execute function publish_release();
create trigger publish_edited_release before update on releases
  for each row when (new.is_published and not old.is_published) execute function publish_release();

create trigger refuse_change before update or delete on onboarding_completion_audit
  for each row execute function refuse_change();
