-- The terminals that run the Windows program, with the version that each has reported last.
create view desktop_terminals as
select
  id::text, terminal_code, branch_id, branch_name, customer_id, customer_name, shell_version as version,
  internal.version_order(shell_version) as version_order, is_online, last_seen
from internal.fleet_of_operator() where is_desktop;
