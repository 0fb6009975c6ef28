-- A mailing reaches nobody twice, however often it is sent: after a lost answer, a crash, or by two people at once.
create unique index one_mail_of_a_mailing on email_audit_log (tenant_id, (metadata ->> 'mailing_id'), recipient_email)
  where metadata ? 'mailing_id';
create index on customers (created_at);
