create index on platform_subscriptions (created_at desc);
create index on tenant_subscriptions (created_at desc);
-- The gateway takes one payment for a reference, so each period has one.
create unique index one_payment_a_period on payment_transactions (subscription_id, billing_date);
