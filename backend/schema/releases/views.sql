-- The terminals that run the Windows program, with the version that each has reported last. Versions are compared as numbers:
-- every part of `version_order` has the same length.
create view desktop_terminals as
  select
    terminals.id::text as id,
    terminals.terminal_code,
    terminals.branch_id,
    branches.name as branch_name,
    branches.customer_id,
    customers.name as customer_name,
    beats.metrics ->> 'shell_version' as version,
    (
      select string_agg(lpad(part, 6, '0'), '.' order by place)
      from regexp_split_to_table(beats.metrics ->> 'shell_version', '\.') with ordinality as parts (part, place)
    ) as version_order,
    beats.is_online,
    beats.updated_at as last_seen
  from terminals
  join terminal_heartbeats as beats on beats.terminal_id = terminals.id
  join branches on branches.id = terminals.branch_id
  join customers on customers.id = branches.customer_id
  where terminals.is_active and beats.metrics ->> 'is_desktop' = 'true';
