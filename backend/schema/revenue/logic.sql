-- Whoever measures finds the same reason again every few hours. It is open once, and what an operator has dismissed stays away
-- for a while.
create function skip_known_recommendation() returns trigger language plpgsql as $$
begin
  if exists (
    select from upgrade_recommendations
    where tenant_id = new.tenant_id and reason_code = new.reason_code
      and (status = 'pending' or dismissed_at > now() - interval '90 days'))
  then
    return null;
  end if;
  return new;
end $$;
create trigger skip_known_recommendation before insert on upgrade_recommendations
  for each row when (new.status = 'pending') execute function skip_known_recommendation();

create function tell_of_recommendation() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform internal.note_for_partner(
    'upgrade_opportunity', new.tenant_id, jsonb_build_object(
      'reason', new.reason_code, 'urgency', new.urgency_score,
      'plan', (select name from subscription_plans where id = new.recommended_plan_id)));
  return null;
end $$;
create trigger tell_of_recommendation after insert on upgrade_recommendations
  for each row when (new.status = 'pending') execute function tell_of_recommendation();
