alter table internal.member_codes add foreign key (tenant_id) references customers on delete cascade;
create index on internal.member_codes (phone);
create index on internal.member_codes (address);
create index on internal.member_codes (tenant_id);
create index on internal.member_codes (created_at);

alter table internal.member_sessions add foreign key (tenant_id) references customers on delete cascade;
create index on internal.member_sessions (tenant_id);
create index on internal.member_sessions (expires_at);

alter table internal.member_consents add foreign key (patron_id) references patrons on delete cascade;
create index on internal.member_consents (patron_id, kind, id);

alter table internal.voucher_links
  add foreign key (voucher_id) references refund_vouchers on delete cascade,
  add foreign key (request_id) references patron_deletion_requests on delete set null;
create index on internal.voucher_links (voucher_id);
create index on internal.voucher_links (request_id) where request_id is not null;

alter table internal.app_trail add foreign key (customer_id) references customers on delete cascade;
create index on internal.app_trail (customer_id, created_at);
