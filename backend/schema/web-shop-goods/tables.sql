-- Goods that a branch's web shop may show otherwise by now: a price, a name, a quantity. Whoever changes something only adds a
-- row, and nobody waits for another's. What they come to is read when the shop is told.
create table internal.web_shop_news (
  id bigint generated always as identity primary key,
  branch_id uuid not null,
  product_ids uuid[] not null,
  due_at timestamptz not null default now()
);
