create index on platform_subscriptions (created_at desc);
create index on tenant_subscriptions (created_at desc);
create index on payment_transactions (subscription_id, billing_date) where status = 'complete';
