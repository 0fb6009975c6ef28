create trigger touch_updated_at before update on patron_wallet_topups
  for each row execute function touch_updated_at();
create trigger touch_updated_at before update on patron_support_tickets
  for each row execute function touch_updated_at();

-- What a patron owes moves here alone. Two tills that charge one account at the same moment wait for each other:
-- each would else add to the balance that it had read, and one charge would be lost.
create function book_account_movement() returns trigger
language plpgsql set search_path = public as $$
begin
  update patron_accounts set balance = balance + new.amount where id = new.account_id returning balance into new.balance_after;
  return new;
end $$;
create trigger book_account_movement before insert on patron_account_transactions
  for each row execute function book_account_movement();

create function keep_loyalty_rates() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  insert into internal.former_loyalty_rates (customer_id, program_type, points_per_dollar, item_points_earn)
  values (old.customer_id, old.program_type, old.points_per_dollar, old.item_points_earn);
  return null;
end $$;
create trigger keep_loyalty_rates after update on loyalty_settings
  for each row when (
    (old.program_type, old.points_per_dollar, old.item_points_earn)
    is distinct from (new.program_type, new.points_per_dollar, new.item_points_earn))
  execute function keep_loyalty_rates();

-- Members rise by what they have spent, or by the points that they ever had, and stay there.
create function raise_tier() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _tiers constant text[] := '{bronze,silver,gold,platinum}';
  _reached text;
begin
  select case
      when reached >= platinum_threshold then 'platinum'
      when reached >= gold_threshold then 'gold'
      when reached >= silver_threshold then 'silver'
      when reached >= bronze_threshold then 'bronze'
    end
  into _reached
  from loyalty_settings
  cross join lateral (select case program_type when 'bucket_spend' then new.cumulative_spend else new.lifetime_points end) as sum(reached)
  where customer_id = new.customer_id and is_enabled;
  if array_position(_tiers, _reached) > coalesce(array_position(_tiers, new.tier), 0) then new.tier := _reached; end if;
  return new;
end $$;
create trigger raise_tier before update of cumulative_spend, lifetime_points on patrons
  for each row execute function raise_tier();
