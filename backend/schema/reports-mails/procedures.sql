-- Mails of scheduled reports that a run calls sent and the mail service has never confirmed, for the companies that the caller
-- manages.
create function bi_report_audit_gaps(p_hours integer, p_customer_id uuid default null)
returns table (run_id uuid, recipient_email text, message_id text)
language sql stable security definer set search_path = public as $$
  select run.id, result ->> 'email', result ->> 'message_id'
  from bi_report_schedule_runs as run, jsonb_array_elements(recipient_results) as result
  where run.customer_id = any (access.tenants('manager', '{view_analytics}'))
    and (p_customer_id is null or run.customer_id = p_customer_id)
    and started_at > now() - make_interval(hours => p_hours)
    and result ->> 'status' = 'sent'
    and not exists (select from email_audit_log where resend_id = result ->> 'message_id')
$$;

-- Tells the operator of each of them, once. Returns how many there are.
create function bi_report_alert_audit_gaps() returns integer
language plpgsql volatile security definer set search_path = public as $$
declare
  _gap record;
  _gaps integer := 0;
begin
  perform pg_advisory_xact_lock(hashtextextended('report mails without proof', 0));
  for _gap in
    select gap.*, customer_id, report_key
    from bi_report_audit_gaps(168) as gap join bi_report_schedule_runs as run on run.id = run_id
  loop
    _gaps := _gaps + 1;
    insert into error_logs (tenant_id, error_type, error_message, severity, context)
    select
      _gap.customer_id, 'report_mail_without_proof',
      format('The report %s was sent to %s, and the mail service never confirmed it', _gap.report_key, _gap.recipient_email),
      'high', jsonb_build_object('run_id', _gap.run_id, 'email', _gap.recipient_email, 'message_id', _gap.message_id)
    where not exists (
      select from error_logs
      where error_type = 'report_mail_without_proof' and context ->> 'run_id' = _gap.run_id::text
        and context ->> 'email' = _gap.recipient_email);
  end loop;
  return _gaps;
end $$;
revoke execute on function bi_report_audit_gaps, bi_report_alert_audit_gaps from public, anon;
