-- What members can order in the app at each branch. It says nothing of price and stock on sale: those are the listing's, and a
-- product that leaves the shelves for a while comes back as it was. Only the server reads and writes it.
create table internal.app_menu (
  branch_id uuid not null,
  product_id uuid not null,
  is_visible boolean not null default true,
  -- Where the till's name means nothing to guests.
  online_name text,
  created_at timestamptz not null default now(),
  primary key (branch_id, product_id)
);
