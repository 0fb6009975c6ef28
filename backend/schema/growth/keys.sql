create index on subscription_plans (sort_order, monthly_price);

alter table tenant_subscriptions
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (plan_id) references subscription_plans;
create index on tenant_subscriptions (tenant_id, created_at desc);
create index on tenant_subscriptions (plan_id);
-- A second one would be charged as well.
create unique index one_live_subscription on tenant_subscriptions (tenant_id) where status <> 'cancelled';
create index on tenant_subscriptions (next_billing_date) where status <> 'cancelled';

alter table tenant_subscription_addons
  add foreign key (tenant_subscription_id) references tenant_subscriptions on delete cascade,
  add foreign key (addon_id) references subscription_addons,
  add foreign key (branch_id) references branches on delete cascade;
-- Two administrators, or a second try, switch it on once.
create unique index on tenant_subscription_addons (tenant_subscription_id, addon_id, branch_id) nulls not distinct
  where deactivated_at is null;
create index on tenant_subscription_addons (tenant_subscription_id);
create index on tenant_subscription_addons (addon_id);
create index on tenant_subscription_addons (branch_id);

alter table subscription_billing_runs
  add foreign key (tenant_subscription_id) references tenant_subscriptions on delete cascade;
-- Whoever asks again for a period that has its bill gets the same one.
create unique index one_bill_a_period on subscription_billing_runs (tenant_subscription_id, billing_date);
create index on subscription_billing_runs (billing_date) where status in ('pending', 'failed');

alter table internal.card_checkouts
  add foreign key (tenant_subscription_id) references tenant_subscriptions on delete cascade;
create index on internal.card_checkouts (tenant_subscription_id);

alter table subscription_failed_charges
  add foreign key (tenant_subscription_id) references tenant_subscriptions on delete cascade,
  add foreign key (billing_run_id) references subscription_billing_runs on delete cascade;
create index on subscription_failed_charges (tenant_subscription_id);
create index on subscription_failed_charges (failed_at desc) where resolved_at is null;

alter table subscription_invoices
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (tenant_subscription_id) references tenant_subscriptions on delete set null,
  add foreign key (billing_run_id) references subscription_billing_runs on delete set null;
create unique index one_document_of_a_kind on subscription_invoices (billing_run_id, document_type);
create index on subscription_invoices (mail_wanted_at) where mail_wanted_at is not null;
create index on subscription_invoices (created_at desc);
create index on subscription_invoices (tenant_id);
create index on subscription_invoices (tenant_subscription_id);

alter table subscription_usage_logs
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (user_id) references profiles on delete set null;
create index on subscription_usage_logs (recorded_at desc);
create index on subscription_usage_logs (tenant_id, recorded_at desc);
create index on subscription_usage_logs (user_id);

alter table platform_subscriptions add foreign key (customer_id) references customers on delete cascade;
create index on platform_subscriptions (customer_id, created_at desc);

alter table payment_transactions
  add foreign key (subscription_id) references platform_subscriptions on delete set null;
create index on payment_transactions (created_at desc);

alter table debtor_billing_profiles add foreign key (tenant_id) references customers on delete cascade;

alter table product_usage_signals add foreign key (tenant_id) references customers on delete cascade;
create index on product_usage_signals (recorded_at desc);
create index on product_usage_signals (tenant_id);

alter table upgrade_recommendations
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (recommended_plan_id) references subscription_plans on delete set null;
create index on upgrade_recommendations (status, urgency_score desc);
create index on upgrade_recommendations (tenant_id);
create index on upgrade_recommendations (recommended_plan_id);

alter table signup_onboarding_checklist
  add foreign key (user_id) references profiles on delete cascade,
  add foreign key (tenant_id) references customers on delete cascade;
create index on signup_onboarding_checklist (tenant_id);

alter table onboarding_completion_audit
  add foreign key (user_id) references profiles on delete set null,
  add foreign key (tenant_id) references customers on delete set null;
create index on onboarding_completion_audit (created_at desc);
create index on onboarding_completion_audit (user_id);
create index on onboarding_completion_audit (tenant_id);

alter table demo_activity_log add foreign key (tenant_id) references customers on delete cascade;
create index on demo_activity_log (created_at desc);
create index on demo_activity_log (tenant_id, created_at desc);

-- How a demonstration failed is worth knowing after its company is gone.
alter table demo_seed_audit
  add foreign key (tenant_id) references customers on delete set null,
  add foreign key (user_id) references profiles on delete set null;
create index on demo_seed_audit (created_at desc);
create index on demo_seed_audit (tenant_id, created_at desc);
create index on demo_seed_audit (user_id);

create index on releases (published_at desc) where is_published;

alter table academy_articles add foreign key (category_id) references academy_categories;
create index on academy_articles (category_id, sort_order);

alter table academy_progress
  add foreign key (user_id) references profiles on delete cascade,
  add foreign key (article_id) references academy_articles on delete cascade;
create index on academy_progress (article_id);
