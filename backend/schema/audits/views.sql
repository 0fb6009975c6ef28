-- Attempts to fill a company with demo data, with the company's name and id as one text by which people look for it.
create view demo_runs with (security_invoker = true) as
select
  run.id, run.created_at, run.status, run.mode, run.phase, run.duration_ms, run.error_message,
  customers.name as company, concat_ws(' ', customers.name, customers.id) as company_text
from demo_seed_audit as run left join customers on customers.id = tenant_id;
