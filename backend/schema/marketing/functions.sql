-- Day n of a trial is the n-th nine o'clock after it began, when its mail goes out: whoever joins in the afternoon gets all of them.
create function internal.date_of_trial_day(_began timestamptz, _day integer) returns date language sql immutable parallel safe as $$
  select internal.day_of(_began - interval '9 hours') + _day
$$;

create function internal.trial_day(_began timestamptz, _at timestamptz) returns integer language sql immutable parallel safe as $$
  select internal.day_of(_at - interval '9 hours') - internal.date_of_trial_day(_began, 0)
$$;
