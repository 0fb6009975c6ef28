-- What the platform's operator reads of demonstrations and mails that went wrong unseen.

create function demo_run_figures() returns jsonb
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  if not access.is_operator() then
    raise exception 'permission denied for the demo companies' using errcode = '42501';
  end if;
  return (
    select jsonb_build_object(
      'attempts', count(*),
      'successful', count(*) filter (where status in ('success', 'success_with_warnings')),
      'failed', count(*) filter (where status = 'failed'),
      'skipped', count(*) filter (where status = 'skipped_locked'))
    from demo_seed_audit);
end $$;

-- Report mails that a run calls sent and the log of mails doesn't know, as `internal.note_unproven_mails` has found them.
-- `unchecked` are the runs that it should have looked at by now: while there are any, nobody knows that nothing is missing.
create function email_gap_figures() returns jsonb
language plpgsql stable security definer set search_path = public, pg_temp as $$
declare
  _week timestamptz := now() - interval '7 days';
begin
  if not access.is_operator() then
    raise exception 'permission denied for the mails of all companies' using errcode = '42501';
  end if;
  return (
    with gaps as materialized (
      select
        tenant_id, created_at, timestamp, occurrences, created_at >= _week as is_recent,
        nullif(context ->> 'terminal_id', '') as terminal
      from error_logs
      where error_type = 'REPORT_EMAIL_AUDIT_GAP' and created_at >= now() - interval '30 days'),
    companies as (
      select
        coalesce(tenant_id::text, 'none') as id, coalesce(customers.name, 'Unassigned') as name,
        coalesce(sum(occurrences) filter (where is_recent), 0) as week, sum(occurrences) as month,
        max(timestamp) as latest
      from gaps left join customers on customers.id = tenant_id
      group by tenant_id, customers.name),
    tills as (
      select
        terminal as id, coalesce(max(terminal_code), left(terminal, 8)) as name,
        coalesce(max(owner.name), max(customers.name)) as company,
        coalesce(sum(occurrences) filter (where is_recent), 0) as week, sum(occurrences) as month,
        max(timestamp) as latest
      from gaps
      left join terminals on terminals.id::text = terminal
      left join branches on branches.id = branch_id
      left join customers as owner on owner.id = customer_id
      left join customers on customers.id = gaps.tenant_id
      where terminal is not null
      group by terminal),
    days as (
      select day::date as day, coalesce(sum(occurrences), 0) as gaps
      from generate_series(internal.day_of(now()) - 29, internal.day_of(now()), interval '1 day') as day
      left join gaps on internal.day_of(gaps.created_at) = day::date
      group by day)
    select jsonb_build_object(
      'week', coalesce(sum(occurrences) filter (where is_recent), 0),
      'week_before', coalesce(
        sum(occurrences) filter (where not is_recent and created_at >= _week - interval '7 days'), 0),
      'month', coalesce(sum(occurrences), 0),
      'unchecked', (
        select count(*) from bi_report_schedule_runs
        where audited_at is null and finished_at < now() - interval '1 hour'),
      'days', (select jsonb_agg(to_jsonb(days) order by day) from days),
      'companies', (
        select coalesce(jsonb_agg(to_jsonb(companies) order by week desc, month desc, latest desc), '[]') from companies),
      'tills', (select coalesce(jsonb_agg(to_jsonb(tills) order by week desc, month desc, latest desc), '[]') from tills))
    from gaps);
end $$;

revoke execute on function demo_run_figures, email_gap_figures from public, anon;
