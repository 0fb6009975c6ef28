-- The test robot's people have these addresses. Nobody else does: no domain ends in "test", and no number begins like that.
create function internal.is_of_robot(_recipient text) returns boolean
language sql immutable as $$
  select _recipient like '%@robot.tillora.test' or _recipient like '+2700%'
$$;
