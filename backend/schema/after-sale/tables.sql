-- What of a refund goes back to where the refunded sale was paid from: promised when the goods come back, and corrected
-- to what really went there when the refund is paid out.
create table internal.refund_credits (
  refund_id uuid not null,
  -- The sale that was paid so. Of exchanged goods this is an earlier one than the refunded sale.
  sale_id uuid not null,
  -- "paid_online" (a web shop), "account", "wallet" or "voucher".
  method text not null,
  amount numeric(12, 2) not null,
  primary key (refund_id, sale_id, method)
);

-- Where a voucher's code was entered. Its id stands in lists of refunds and redemptions, and pays for nothing by itself.
create table internal.shown_vouchers (
  voucher_id uuid not null,
  branch_id uuid not null,
  primary key (voucher_id, branch_id)
);

-- Redemptions that were taken back, with the voided sale that they had paid for. One may still be on its way to us.
create table internal.returned_redemptions (
  id uuid primary key,
  refund_voucher_id uuid,
  sale_id uuid,
  amount numeric(12, 2) not null default 0,
  returned_at timestamptz not null default now()
);
