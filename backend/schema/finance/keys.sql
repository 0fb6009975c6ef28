-- Deleting a company deletes its books. The entries go before the accounts that their lines name, because the
-- keys of one parent fire in the order in which they were made.
alter table accounting_books
  add foreign key (customer_id) references customers on delete cascade,
  add foreign key (franchisee_id) references franchisees on delete set null,
  add foreign key (branch_id) references branches on delete set null;
create index on accounting_books (customer_id);
create index on accounting_books (franchisee_id);
create index on accounting_books (branch_id);

alter table journal_entries
  add foreign key (book_id) references accounting_books on delete cascade,
  add foreign key (branch_id) references branches on delete set null,
  add foreign key (reverses_id) references journal_entries on delete cascade,
  add foreign key (created_by) references profiles on delete set null;
create index on journal_entries (book_id, entry_date desc);
create index on journal_entries (branch_id);
create index on journal_entries (created_by);
-- Also by how it begins: what was posted for a source before keeps its id in front.
create index on journal_entries (source_id text_pattern_ops);

alter table recurring_journals add foreign key (book_id) references accounting_books on delete cascade;
create index on recurring_journals (book_id);

alter table budgets add foreign key (book_id) references accounting_books on delete cascade;

alter table bank_rules add foreign key (book_id) references accounting_books on delete cascade;
create index on bank_rules (book_id, priority, created_at);

alter table accounts
  add foreign key (book_id) references accounting_books on delete cascade,
  add foreign key (parent_id) references accounts on delete set null;
create index on accounts (parent_id);

alter table tax_codes add foreign key (book_id) references accounting_books on delete cascade;

alter table fiscal_periods add foreign key (book_id) references accounting_books on delete cascade;
create index on fiscal_periods (book_id, start_date);

alter table finance_classes add foreign key (book_id) references accounting_books on delete cascade;

alter table finance_projects add foreign key (book_id) references accounting_books on delete cascade;

alter table journal_lines
  add foreign key (journal_entry_id) references journal_entries on delete cascade,
  add foreign key (account_id) references accounts,
  add foreign key (class_id) references finance_classes,
  add foreign key (project_id) references finance_projects,
  add foreign key (bank_transaction_id) references bank_transactions on delete set null;
create index on journal_lines (bank_transaction_id) where bank_transaction_id is not null;
create index on journal_lines (journal_entry_id);
-- With its second column also for what a bank account has unmatched.
create index on journal_lines (account_id, bank_transaction_id);
create index on journal_lines (class_id) where class_id is not null;
create index on journal_lines (project_id) where project_id is not null;

alter table recurring_journal_lines
  add foreign key (recurring_journal_id) references recurring_journals on delete cascade,
  add foreign key (account_id) references accounts;
create index on recurring_journal_lines (recurring_journal_id);
create index on recurring_journal_lines (account_id);

alter table bank_accounts
  add foreign key (book_id) references accounting_books on delete cascade,
  add foreign key (linked_gl_account_id) references accounts on delete set null;
create index on bank_accounts (book_id);
create index on bank_accounts (linked_gl_account_id);

alter table bank_rules add foreign key (gl_account_id) references accounts on delete cascade;
create index on bank_rules (gl_account_id);

alter table bank_transactions
  add foreign key (bank_account_id) references bank_accounts on delete cascade,
  add foreign key (suggested_gl_account_id) references accounts on delete set null,
  add foreign key (applied_rule_id) references bank_rules on delete set null,
  add foreign key (matched_journal_entry_id) references journal_entries on delete set null;
create index on bank_transactions (bank_account_id, transaction_date desc);
create index on bank_transactions (suggested_gl_account_id);
create index on bank_transactions (applied_rule_id);
create index on bank_transactions (matched_journal_entry_id);

alter table petty_cash_accounts
  add foreign key (book_id) references accounting_books on delete cascade,
  add foreign key (linked_gl_account_id) references accounts on delete set null;
create index on petty_cash_accounts (book_id);
create index on petty_cash_accounts (linked_gl_account_id);

alter table petty_cash_transactions
  add foreign key (petty_cash_account_id) references petty_cash_accounts on delete cascade,
  add foreign key (expense_account_id) references accounts on delete set null,
  add foreign key (created_by) references profiles on delete set null;
create index on petty_cash_transactions (petty_cash_account_id, transaction_date desc);
create index on petty_cash_transactions (expense_account_id);
create index on petty_cash_transactions (created_by);

alter table expense_claims
  add foreign key (book_id) references accounting_books on delete cascade,
  add foreign key (account_id) references accounts on delete set null,
  add foreign key (supplier_id) references fin_suppliers on delete set null,
  add foreign key (journal_entry_id) references journal_entries on delete set null,
  add foreign key (created_by) references profiles on delete set null;
create index on expense_claims (book_id, expense_date desc);
create index on expense_claims (account_id);
create index on expense_claims (supplier_id);
create index on expense_claims (journal_entry_id);
create index on expense_claims (created_by);

alter table fixed_assets add foreign key (book_id) references accounting_books on delete cascade;
create index on fixed_assets (book_id);

alter table depreciation_runs add foreign key (book_id) references accounting_books on delete cascade;

alter table budgets
  add foreign key (fiscal_period_id) references fiscal_periods on delete cascade,
  add foreign key (account_id) references accounts on delete cascade;
create index on budgets (fiscal_period_id);
create index on budgets (account_id);

alter table exchange_rates add foreign key (book_id) references accounting_books on delete cascade;

alter table vat_returns
  add foreign key (book_id) references accounting_books on delete cascade,
  add foreign key (created_by) references profiles on delete set null;
create index on vat_returns (book_id, period_start desc);
create index on vat_returns (created_by);

alter table royalty_calculations
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (store_id) references branches on delete set null;
create index on royalty_calculations (tenant_id, period_start desc);
create index on royalty_calculations (store_id);
