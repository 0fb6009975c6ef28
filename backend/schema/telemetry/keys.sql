-- The operator's list begins at the newest.
create index on blocked_ips (blocked_at desc);
