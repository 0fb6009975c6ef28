-- Mails of scheduled reports that a run calls sent and the mail service has never confirmed, for the companies that the caller
-- manages, and there for the stores.
create function bi_report_audit_gaps(p_hours integer, p_customer_id uuid default null)
returns table (run_id uuid, recipient_email text, message_id text)
language sql stable security definer set search_path = public as $$
  select run.id, result ->> 'email', result ->> 'message_id'
  from bi_report_schedule_runs as run, jsonb_array_elements(recipient_results) as result
  where run.customer_id = any (access.tenants('manager', '{view_analytics}'))
    and (run.branch_id is null or run.branch_id = any (access.branches('manager', '{view_analytics}')))
    and (p_customer_id is null or run.customer_id = p_customer_id)
    and started_at > now() - make_interval(hours => p_hours)
    and result ->> 'status' = 'sent'
    and not exists (select from email_audit_log where resend_id = result ->> 'message_id')
$$;

-- Tells the operator of such mails, in one row for a company's day: when the mail service is at fault, there are thousands. Each
-- run is looked at once, when its mails have had time to be logged: what the operator has deleted doesn't come back. Returns how
-- many runs were looked at.
create function internal.note_unproven_mails() returns integer
language plpgsql volatile as $$
declare
  _checked integer;
begin
  with due as (
    select id from bi_report_schedule_runs
    where audited_at is null and finished_at < now() - interval '15 minutes'
    order by finished_at limit 200 for update skip locked),
  runs as (
    update bi_report_schedule_runs as run set audited_at = now() from due where run.id = due.id
    returning run.*),
  noted as (
    insert into error_logs as known
      (tenant_id, error_type, error_message, severity, cause, occurrences, context, created_at, timestamp)
    select
      customer_id, 'REPORT_EMAIL_AUDIT_GAP',
      format('Report mails of %s were called sent, and the mail service never confirmed them', customers.name), 'high',
      md5('REPORT_EMAIL_AUDIT_GAP ' || customer_id), count(*),
      jsonb_build_object('mails', jsonb_agg(result || jsonb_build_object('run_id', runs.id, 'report', report_key))),
      min(finished_at), max(finished_at)
    from runs
    join customers on customers.id = customer_id
    cross join jsonb_array_elements(recipient_results) as result
    where result ->> 'status' = 'sent'
      and not exists (select from email_audit_log where resend_id = result ->> 'message_id')
    group by customer_id, customers.name, internal.day_of(finished_at)
    on conflict (cause, internal.day_of(created_at)) where not is_resolved do update set
      occurrences = known.occurrences + excluded.occurrences,
      timestamp = greatest(known.timestamp, excluded.timestamp),
      context = jsonb_build_object('mails', (known.context -> 'mails') || (excluded.context -> 'mails')))
  select count(*) into _checked from runs;
  return _checked;
end $$;

-- The same at once, for whoever doesn't wait for the clock. Returns how many of the caller's mails of a week have no proof.
create function bi_report_alert_audit_gaps() returns integer
language plpgsql volatile security definer set search_path = public as $$
begin
  perform internal.note_unproven_mails();
  return (select count(*) from bi_report_audit_gaps(168));
end $$;
revoke execute on function bi_report_audit_gaps, bi_report_alert_audit_gaps from public, anon;
