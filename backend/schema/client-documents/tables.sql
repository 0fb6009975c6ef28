-- Opens a client's document once, for the person who asked for it.
create table internal.document_links (
  key_digest text primary key,
  document_id uuid not null,
  user_id uuid not null,
  expires_at timestamptz not null
);

-- Files whose documents are gone, until the store has deleted them.
create table internal.discarded_files (
  storage_path text primary key,
  due_at timestamptz not null
);
