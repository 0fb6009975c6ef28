alter table internal.web_shop_news add foreign key (branch_id) references branches on delete cascade;
create index on internal.web_shop_news (due_at);
-- What was sold has one answer.
create unique index woocommerce_product_links_one_product on woocommerce_product_links (store_id, wc_product_id);
create index on woocommerce_sync_jobs (store_id, kind, subject) where state = 'dead';
