alter table internal.app_menu
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (product_id) references products on delete cascade;
create index on internal.app_menu (product_id);
