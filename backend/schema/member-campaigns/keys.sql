alter table internal.community_posts add foreign key (customer_id) references customers on delete cascade;
create index on internal.community_posts (customer_id, created_at);

alter table internal.push_campaigns
  add foreign key (customer_id) references customers on delete cascade,
  add foreign key (post_id) references internal.community_posts on delete set null;
create index on internal.push_campaigns (customer_id, created_at);
create index on internal.push_campaigns (post_id) where post_id is not null;
create index on internal.push_campaigns (scheduled_at) where status = 'scheduled';

alter table internal.push_messages
  add foreign key (campaign_id) references internal.push_campaigns on delete cascade,
  add foreign key (device_id) references internal.app_devices on delete cascade;
create index on internal.push_messages (device_id);
