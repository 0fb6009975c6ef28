-- The day end clocks everybody out under this name.
create view attendance_records with (security_invoker = true) as
select id, branch_id, clock_out, notes from staff_attendance;
