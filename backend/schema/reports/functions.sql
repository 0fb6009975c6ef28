-- What a report covers. Whoever asks may see all of it: `run_report` has looked.
create type internal.report_scope as (
  customer_id uuid, branch_ids uuid[], first_day date, last_day date, options jsonb
);
