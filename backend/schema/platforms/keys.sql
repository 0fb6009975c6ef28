-- The few that are under way are asked for every half minute, among all that ever were.
create index on platform_orders (branch_id, status, created_at desc);
create index on delivery_orders (branch_id, status, created_at desc);
