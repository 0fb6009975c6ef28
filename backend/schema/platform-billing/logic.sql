-- Agreements that an operator has made with clients by hand. Nobody is charged for them by the clock: they are paid on the
-- payment page.

-- The 31st is the last day of a shorter month, and the 31st again after it.
create function internal.next_agreement_day(_agreement platform_subscriptions, _day date) returns date
language sql stable set search_path = public as $$
  select internal.next_run(
    _agreement.billing_cycle, _day,
    case when _day = (date_trunc('month', _day) + interval '1 month')::date - 1
      then greatest(extract(day from _day), extract(day from internal.day_of(_agreement.created_at)))
      else extract(day from _day) end::integer)
$$;

create function set_first_agreement_day() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  new.next_billing_date := internal.next_agreement_day(new, internal.day_of(new.created_at));
  return new;
end $$;
create trigger set_first_agreement_day before insert on platform_subscriptions
  for each row when (new.next_billing_date is null) execute function set_first_agreement_day();
