-- The employer as a payslip names him.
create view clients with (security_invoker = true) as
  select id, name, address, paye_reference, uif_reference from customers;
