alter table patrons
  add foreign key (customer_id) references customers,
  add foreign key (branch_id) references branches on delete set null,
  add foreign key (price_level_id) references price_levels on delete set null,
  add foreign key (import_batch_id) references csv_import_batches on delete set null;
create index on patrons (customer_id, created_at);
create index on patrons (customer_id, last_visit);
-- A number is one person's, whether it was typed with blanks or without.
create index on patrons (customer_id, regexp_replace(phone_number, '[[:space:]()-]', '', 'g'));
create index on patrons (customer_id, email) where email is not null;
create index on patrons (branch_id);
create index on patrons (price_level_id) where price_level_id is not null;
create index on patrons (import_batch_id) where import_batch_id is not null;

alter table loyalty_settings add foreign key (customer_id) references customers on delete cascade;
alter table internal.former_loyalty_rates add foreign key (customer_id) references customers on delete cascade;

alter table loyalty_transactions
  add foreign key (patron_id) references patrons on delete cascade,
  add foreign key (sale_id) references sales on delete set null,
  add foreign key (created_by) references profiles on delete set null;
create index on loyalty_transactions (patron_id, created_at);
create index on loyalty_transactions (created_by) where created_by is not null;
create index on loyalty_transactions (sale_id);

alter table loyalty_stamp_cards
  add foreign key (customer_id) references customers,
  add foreign key (patron_id) references patrons on delete cascade,
  add foreign key (redeemed_sale_id) references sales on delete set null;
create index on loyalty_stamp_cards (customer_id);
create index on loyalty_stamp_cards (patron_id, created_at);
create index on loyalty_stamp_cards (redeemed_sale_id) where redeemed_sale_id is not null;

alter table loyalty_campaigns
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (created_by) references profiles on delete set null;
create index on loyalty_campaigns (tenant_id, created_at);
create index on loyalty_campaigns (created_by);

-- Whoever owes or has credit can't be deleted.
alter table patron_accounts
  add foreign key (customer_id) references customers,
  add foreign key (patron_id) references patrons;
create index on patron_accounts (customer_id, created_at);

alter table patron_account_transactions
  add foreign key (account_id) references patron_accounts,
  add foreign key (branch_id) references branches on delete set null,
  add foreign key (created_by) references profiles on delete set null;
create index on patron_account_transactions (account_id, created_at);
create index on patron_account_transactions (branch_id) where branch_id is not null;
-- A till charges under the id of its sale, so that a repeated charge is refused. Payments carry typed texts.
create unique index on patron_account_transactions (reference) where transaction_type = 'charge';
create index on patron_account_transactions (created_by);

alter table customer_app_settings add foreign key (customer_id) references customers on delete cascade;

alter table patron_app_profiles
  add foreign key (customer_id) references customers,
  -- A profile goes with its member, unless a wallet hangs on it: that money would be nobody's.
  add foreign key (patron_id) references patrons on delete cascade;
create index on patron_app_profiles (customer_id, member_code);
-- One member has one wallet, or tills would see a part of his money.
create unique index on patron_app_profiles (patron_id);

alter table patron_wallets
  add foreign key (customer_id) references customers,
  add foreign key (patron_id) references patron_app_profiles;
create index on patron_wallets (patron_id);

alter table patron_wallet_transactions
  add foreign key (wallet_id) references patron_wallets,
  add foreign key (created_by) references profiles on delete set null;
create index on patron_wallet_transactions (wallet_id, created_at);
create index on patron_wallet_transactions (created_at);
create index on patron_wallet_transactions (idempotency_key);
create index on patron_wallet_transactions (created_by);

alter table patron_wallet_topups
  add foreign key (customer_id) references customers,
  add foreign key (ledger_transaction_id) references patron_wallet_transactions;
create index on patron_wallet_topups (customer_id, created_at);
create index on patron_wallet_topups (ledger_transaction_id);

alter table patron_support_tickets
  add foreign key (customer_id) references customers,
  add foreign key (topup_id) references patron_wallet_topups on delete set null;
create index on patron_support_tickets (customer_id, created_at);
create index on patron_support_tickets (topup_id);

alter table patron_support_ticket_events
  add foreign key (ticket_id) references patron_support_tickets on delete cascade,
  add foreign key (actor_user_id) references profiles on delete set null;
create index on patron_support_ticket_events (ticket_id, created_at);
create index on patron_support_ticket_events (actor_user_id);

alter table patron_deletion_requests
  add foreign key (customer_id) references customers on delete cascade,
  -- Deleted by hand, a member would take his wish along, and stay on sales and bookings by name.
  add foreign key (patron_id) references patrons;
create index on patron_deletion_requests (customer_id, requested_at);
create index on patron_deletion_requests (patron_id);
create index on patron_deletion_requests (estimated_completion_at) where status = 'pending';

alter table internal.app_devices add foreign key (profile_id) references patron_app_profiles on delete cascade;
create index on internal.app_devices (profile_id);
