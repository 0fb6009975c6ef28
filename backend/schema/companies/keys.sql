-- Whose counters these are: `internal.clear_traces` looks for a company's among those of all days and stores.
create index counters_by_owner on internal.number_counters
  (substring(name from '[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}'));
create index counters_by_store on internal.number_counters (substring(name from '^order ((?:ROBOT|DEMO)-.*) '));
