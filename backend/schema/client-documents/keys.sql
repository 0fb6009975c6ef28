alter table internal.document_links
  add foreign key (document_id) references client_documents on delete cascade,
  add foreign key (user_id) references profiles on delete cascade;
create index on internal.document_links (document_id);
create index on internal.document_links (user_id);
create index on internal.document_links (expires_at);
create index unfinished_uploads on client_documents (created_at) where uploaded_at is null;
