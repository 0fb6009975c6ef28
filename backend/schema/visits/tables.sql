-- What long windows came to when they were last counted: that takes too long to be done while somebody waits.
create table internal.visit_counts (
  days integer primary key,
  figures jsonb not null
);
