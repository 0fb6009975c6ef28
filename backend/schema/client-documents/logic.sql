-- Whatever takes a document away, its file must follow: a client who is deleted, a company that leaves. Not before the link has
-- ended by which it was uploaded, or the file could be put there once more.
create function internal.discard_file() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  insert into internal.discarded_files (storage_path, due_at)
  values (old.storage_path, greatest(now(), old.created_at + interval '5 minutes'))
  on conflict do nothing;
  return null;
end $$;
create trigger discard_file after delete on client_documents
  for each row when (old.storage_provider = 'gcs' and old.storage_path is not null)
  execute function internal.discard_file();
