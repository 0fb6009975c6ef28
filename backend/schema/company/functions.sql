-- Trigger functions that tables of every domain share. They run with the caller's rights unless they read
-- rows that the caller may not see.

-- Tables of the server's own functions. The table queries never reach this schema.
create schema if not exists internal;

-- Trading days are calendar days at UTC+2.
create function internal.day_of(_at timestamptz) returns date language sql immutable parallel safe as $$
  select (_at at time zone interval '2 hours')::date
$$;

create function internal.start_of(_day date) returns timestamptz language sql immutable parallel safe as $$
  select _day::timestamp at time zone interval '2 hours'
$$;

-- Whether something happened from one day to another, both included. Unlike `day_of`, it lets an index on the moment serve.
create function internal.is_within(_at timestamptz, _from date, _to date) returns boolean
language sql immutable parallel safe as $$
  select _at >= internal.start_of(_from) and _at < internal.start_of(_to + 1)
$$;

-- Devices ask for rows newer than the last they saw, so this is the time of the write, not of the
-- transaction's start: a long transaction would else slip behind what a device has already read.
create function touch_updated_at() returns trigger language plpgsql as $$
begin
  new.updated_at := clock_timestamp();
  return new;
end $$;

-- Some screens know the tenant or the branch of a table by one name, some by another. The columns are
-- named as arguments; whichever the writer sets or changes counts, the first when he changes both:
--   create trigger a_equal_tenant before insert or update on products
--     for each row execute function keep_columns_equal('customer_id', 'tenant_id');
-- Triggers run in the order of their names: one beginning with "a_" lets the others see both columns.
create function keep_columns_equal() returns trigger language plpgsql as $$
declare
  given jsonb := to_jsonb(new);
  before jsonb;
  value jsonb := given -> tg_argv[0];
begin
  if given -> tg_argv[0] = given -> tg_argv[1] then
    return new;
  end if;
  if tg_op = 'UPDATE' then
    before := to_jsonb(old);
    if value = before -> tg_argv[0] then
      value := given -> tg_argv[1];
    end if;
  elsif value = 'null' then
    value := given -> tg_argv[1];
  end if;
  return jsonb_populate_record(new, jsonb_build_object(tg_argv[0], value, tg_argv[1], value));
end $$;

-- For what people write down themselves: who could choose the time would tell another story by it. What waited on a till
-- comes through the server, which keeps its time.
create function stamp_created_at() returns trigger language plpgsql as $$
begin
  new.created_at := now();
  return new;
end $$;

-- Tills often know only their branch; lists and rights go by the tenant.
create function fill_tenant_from_branch() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if new.tenant_id is null and new.branch_id is not null then
    select customer_id into new.tenant_id from branches where id = new.branch_id;
  end if;
  return new;
end $$;

-- For tables with a branch and is_sandbox: what happens while the branch is in sandbox mode is test data
-- and can be wiped.
create function tag_sandbox_row() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  new.is_sandbox := coalesce(new.is_sandbox, false)
    or coalesce((select is_sandbox from branches where id = new.branch_id), false);
  return new;
end $$;
