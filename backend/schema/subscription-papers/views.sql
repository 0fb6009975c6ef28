-- The papers of what companies pay, with the names by which people look for them.
create view subscription_papers with (security_invoker = true) as
select
  invoice.id, tenant_id, company.name as client, invoice_number, document_type, issued_at, due_date, subtotal,
  discount_amount, tax_amount, amount, payment_link, created_at,
  case when status = 'issued' and document_type = 'proforma' and due_date < internal.day_of(now()) then 'overdue'
    else status end as status
from subscription_invoices as invoice left join internal.billed_parties() as company on company.id = tenant_id;

-- Whom the operator bills, and how they pay. The card's token is nobody's to read.
create view billed_companies with (security_invoker = true) as
select
  profile.id, debtor_code, company.name as client, billing_email, billing_contact_name, billing_phone, billing_address,
  vat_number, payment_method, bank_name, bank_branch_code, bank_account_number, bank_account_holder, bank_account_type,
  debit_order_day, debit_order_active, send_proforma, send_tax_invoice, notes,
  coalesce(nullif(billing_email, ''), company.contact_email) as mailed_to
from debtor_billing_profiles as profile
join internal.billed_parties() as company on company.id = tenant_id and not is_demo;

-- Charges that have failed and that nobody has seen to.
create view open_failed_charges with (security_invoker = true) as
select id, internal.subscriber_name(tenant_subscription_id) as client, amount, reason, failed_at, retry_count
from subscription_failed_charges
where resolved_at is null;

-- Payments for agreements. What the agreement was called stays with the payment when it is gone.
create view online_payments with (security_invoker = true) as
select
  payment.id, payment.created_at, transaction_reference, payment.amount, bank_name, payment.status,
  coalesce(company.name, metadata ->> 'customer_name') as client, coalesce(plan_name, metadata ->> 'plan_name') as plan
from payment_transactions as payment
left join platform_subscriptions as agreement on agreement.id = subscription_id
left join internal.billed_parties() as company on company.id = customer_id;
