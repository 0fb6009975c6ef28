alter table internal.review_credentials add foreign key (customer_id) references customers on delete cascade;
create unique index on internal.review_credentials (customer_id, phone) where enabled;
create index on internal.review_credentials (customer_id, created_at);
create index on internal.app_trail (customer_id, created_at) where entity_type = 'review_credential';
