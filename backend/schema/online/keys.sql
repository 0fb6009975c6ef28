alter table branch_trading_hours add foreign key (branch_id) references branches on delete cascade;

alter table branch_online_order_settings add foreign key (branch_id) references branches on delete cascade;

alter table branch_collection_time_slots add foreign key (branch_id) references branches on delete cascade;
create index on branch_collection_time_slots (branch_id, day_of_week, starts_at);

alter table branch_collection_blocked_ranges
  add foreign key (branch_id) references branches on delete cascade;
create index on branch_collection_blocked_ranges (branch_id, starts_at);

alter table external_orders
  add foreign key (customer_id) references customers on delete cascade,
  add foreign key (branch_id) references branches deferrable,
  add foreign key (patron_id) references patrons on delete set null,
  add constraint external_orders_tillora_sale_fk
    foreign key (tillora_sale_id) references sales on delete set null;
create index on external_orders (customer_id);
create index on external_orders (branch_id, state, received_at);
create index on external_orders (patron_id);
create index on external_orders (tillora_sale_id);

alter table external_order_items
  add foreign key (external_order_id) references external_orders on delete cascade;
create index on external_order_items (external_order_id);

alter table delivery_orders
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches deferrable;
create index on delivery_orders (tenant_id, created_at desc);
create index on delivery_orders (branch_id, created_at desc);

alter table delivery_platforms add foreign key (tenant_id) references customers on delete cascade;

alter table delivery_platform_stores
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (platform_id) references delivery_platforms on delete cascade,
  add foreign key (branch_id) references branches on delete cascade;
create index on delivery_platform_stores (tenant_id);
create index on delivery_platform_stores (branch_id);

alter table delivery_menu_sync_logs add foreign key (tenant_id) references customers on delete cascade;
create index on delivery_menu_sync_logs (tenant_id, created_at desc);

alter table platform_orders add foreign key (branch_id) references branches deferrable;
create index on platform_orders (branch_id, created_at desc);

alter table platform_order_items add foreign key (order_id) references platform_orders on delete cascade;
create index on platform_order_items (order_id);

alter table woocommerce_stores add foreign key (branch_id) references branches on delete cascade;

alter table woocommerce_orders
  add foreign key (branch_id) references branches deferrable,
  -- Orders outlive the link: they were paid.
  add foreign key (store_id) references woocommerce_stores on delete set null,
  add foreign key (loaded_terminal_id) references terminals on delete set null,
  add foreign key (tillora_sale_id) references sales on delete set null;
create index on woocommerce_orders (branch_id, received_at desc);
-- What a till asks for again and again.
create index on woocommerce_orders (branch_id) where state in ('received', 'loaded_at_pos') and tillora_sale_id is null;
create index on woocommerce_orders (branch_id, cancelled_at) where cancelled_at is not null;
create index on woocommerce_orders (tillora_sale_id);
create index on woocommerce_orders (loaded_terminal_id);

alter table internal.web_shop_beginnings add foreign key (branch_id) references branches on delete cascade;
alter table internal.web_shop_keys add foreign key (store_id) references woocommerce_stores on delete cascade;

alter table woocommerce_webhook_events add foreign key (store_id) references woocommerce_stores on delete cascade;
create index on woocommerce_webhook_events (store_id, created_at);
create index on woocommerce_webhook_events (next_run_at) where state = 'waiting';

alter table order_versions add foreign key (branch_id) references branches on delete cascade;

alter table woocommerce_order_items
  add foreign key (order_id) references woocommerce_orders on delete cascade,
  add foreign key (product_id) references products on delete set null;
create index on woocommerce_order_items (order_id);
create index on woocommerce_order_items (product_id);

alter table woocommerce_product_links
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (store_id) references woocommerce_stores on delete cascade,
  add foreign key (product_id) references products on delete cascade;
create index on woocommerce_product_links (tenant_id);
create index on woocommerce_product_links (branch_id);
create index on woocommerce_product_links (product_id);

alter table woocommerce_sync_jobs add foreign key (store_id) references woocommerce_stores on delete cascade;
create index on woocommerce_sync_jobs (store_id, updated_at desc);
-- What changes again before it was told is told once.
create unique index woocommerce_sync_jobs_one_open on woocommerce_sync_jobs (store_id, kind, subject)
  where state in ('queued', 'failed');
create index on woocommerce_sync_jobs (next_run_at) where state in ('queued', 'failed');

alter table woocommerce_audit_log add foreign key (branch_id) references branches on delete cascade;
create index on woocommerce_audit_log (branch_id, created_at desc);

create unique index integration_connections_one_active
  on integration_connections (partner_system) where is_active;

create index on integration_entity_links (created_at desc);
create unique index on integration_entity_links (entity_type, shared_id);

alter table integration_events add foreign key (tenant_id) references customers on delete cascade;
create index on integration_events (created_at desc);
create index on integration_events (tenant_id);
create index on integration_events (next_try_at);

alter table integration_failures
  add foreign key (event_id) references integration_events on delete cascade;
create index on integration_failures (created_at desc);
create unique index on integration_failures (event_id);
