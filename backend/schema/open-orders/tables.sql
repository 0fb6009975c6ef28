-- What tills have asked of open orders and tables, by the ids that they gave their requests. One that arrives again,
-- or late, changes nothing twice.
create table internal.order_requests (
  id uuid primary key,
  branch_id uuid not null,
  revision integer not null default 0,
  sale_id uuid,
  paid_sale_id uuid,
  lines jsonb not null default '{}',
  sent jsonb not null default '[]',
  left_sale_id uuid,
  made_at timestamptz not null default now()
);
create index on internal.order_requests (made_at);
comment on column internal.order_requests.revision is 'A till that got no answer goes on with the same request and raises this.';
comment on column internal.order_requests.paid_sale_id is 'The order that it was applied to before, if another till was paid for that one.';
comment on column internal.order_requests.lines is 'By how much the request has changed each line so far, and how much of it was told to the kitchen on paper.';
comment on column internal.order_requests.sent is 'The lines that it has sent to the kitchen, for the slips of a till that has not heard yet.';
comment on column internal.order_requests.left_sale_id is 'Of a payment: the order that stayed open behind it.';
