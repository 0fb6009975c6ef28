-- What is still open of all companies, in the order in which the operator has to see to it.
create index on dsar_requests (due_date) where status in ('pending', 'in_progress');
create index on breach_notifications (created_at) where status = 'open';
