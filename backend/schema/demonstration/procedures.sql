-- Whoever asks goes on within moments; a run that has been silent for so long was given up.
create function internal.is_under_way(_run internal.demonstrations_in_progress) returns boolean
language sql stable as $$
  select _run.touched_at > now() - interval '2 minutes'
$$;

-- Demonstrations in which nobody trains any more: their company has a newer one or has deleted its own, or whoever made them
-- has given up. The one that is being made is none of them.
create function internal.discarded_demonstrations() returns setof customers
language sql stable set search_path = public as $$
  select demonstration.*
  from customers as demonstration
  where is_demo and demo_tenant_id is not null
    and not exists (select from customers as home where home.demo_tenant_id = demonstration.id)
    and not exists (
      select from internal.demonstrations_in_progress as run
      where demonstration_id = demonstration.id and internal.is_under_way(run))
$$;
