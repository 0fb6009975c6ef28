create unique index on upgrade_recommendations (tenant_id, reason_code) where status = 'pending';
create index on product_usage_signals (tenant_id, signal_type, recorded_at desc);
