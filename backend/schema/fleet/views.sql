-- Every client's terminal in service with what it last said of itself: nobody minds the till of a demonstration. The columns
-- that end in `_order` put first who needs help.
create view internal.fleet as
select
  terminals.id, terminal_code, coalesce(platform, 'web') as platform,
  terminals.branch_id, branches.name as branch_name, branches.customer_id, customers.name as customer_name,
  beat.updated_at as last_seen, beat.status, coalesce(is_online, false) as is_online,
  offline_since, coalesce(offline_alert_level, 'none') as offline_alert_level,
  coalesce(queue_depth, 0) as queue_depth, last_sync_at,
  said.version as app_version, internal.said_text(metrics, 'shell_version') as shell_version,
  metrics -> 'is_desktop' = 'true' as is_desktop, internal.said_text(metrics, 'refund_flow') as refund_flow,
  coalesce(internal.said_text(metrics, 'printer_status'), 'unknown') as printer_status,
  case when jsonb_typeof(metrics -> 'network_latency') = 'number' then (metrics -> 'network_latency')::numeric end
    as network_latency,
  -- Who said nothing, then the oldest.
  (coalesce(internal.version_order(said.version), '') || ' ' || lower(branches.name)) collate "C" as version_order,
  case
    when offline_since is not null then 6
    when beat.status = 'critical' then case when is_online then 5 else 2 end
    when beat.status = 'warning' then case when is_online then 4 else 1 end
    when beat.status = 'healthy' then 0
    else 3
  end as health_order,
  coalesce(queue_depth, 0) + case when offline_since is null then 0 else 10000000000 end as sync_order
from terminals
join branches on branches.id = terminals.branch_id
join customers on customers.id = branches.customer_id
left join terminal_heartbeats as beat on beat.terminal_id = terminals.id
cross join lateral (select internal.said_text(metrics, 'app_version') as version) as said
where terminals.is_active and customers.is_active and not customers.is_demo;

-- Asked once for all of them: the row rules of four tables would be gone through for each of two thousand terminals.
create function internal.fleet_of_operator() returns setof internal.fleet
language sql stable security definer set search_path = public, pg_temp as $$
  select * from internal.fleet where (select access.is_operator())
$$;
create view fleet_terminals with (security_invoker = true) as select * from internal.fleet_of_operator();

-- Runs of the synchronisation with the names by which people look for them.
create view sync_runs with (security_invoker = true) as
select
  run.id, run.started_at, run.direction, run.entity, run.row_count, run.status, run.error, run.terminal_id, run.branch_id,
  terminals.terminal_code, branches.name as branch_name
from sync_events as run
left join terminals on terminals.id = run.terminal_id
left join branches on branches.id = run.branch_id;
