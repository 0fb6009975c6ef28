-- When the terminals' silence was last judged, and since when the backend has been there without a break: what it couldn't
-- hear is nobody's silence.
create table internal.terminal_watch (
  only_row boolean primary key default true check (only_row),
  looked_at timestamptz not null,
  awake_since timestamptz not null
);
