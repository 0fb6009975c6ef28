-- What the platform's operator has to answer under the privacy law: of one company, or of all of them.
create function privacy_figures(_tenant_id uuid default null) returns jsonb
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  if not access.is_operator() then
    raise exception 'permission denied for the privacy records of companies' using errcode = '42501';
  end if;
  return jsonb_build_object(
    'requests', (
      select jsonb_build_object('open', count(*), 'next_due', min(due_date)) from dsar_requests
      where status in ('pending', 'in_progress') and (_tenant_id is null or tenant_id = _tenant_id)),
    'breaches', (
      select jsonb_build_object('open', count(*), 'to_report', count(*) filter (where not regulator_notified))
      from breach_notifications where status = 'open' and (_tenant_id is null or tenant_id = _tenant_id)),
    -- Visitors answer before anybody knows whose customers they are.
    'consents', (select count(*) from cookie_consent_log),
    -- Whether a company has published its policy, and whether there is a text.
    'config', (
      select jsonb_build_object('is_published', is_published, 'has_text', privacy_policy_text ~ '\S')
      from popia_config where tenant_id = _tenant_id),
    'companies', (
      select jsonb_build_object('all', count(*), 'published', count(*) filter (where is_published))
      from customers left join popia_config on tenant_id = customers.id
      where is_active and not is_demo and (_tenant_id is null or customers.id = _tenant_id)));
end $$;

revoke execute on function privacy_figures from public, anon;
