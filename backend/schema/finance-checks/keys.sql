-- The trail of the books is read newest first, and is a few of very many rows.
create index finance_events_by_company on audit_logs (customer_id, created_at) where action_type like 'finance.%';
