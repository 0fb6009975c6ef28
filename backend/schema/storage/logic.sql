-- The buckets for uploaded files, and who may write where. A public bucket shows its files to anybody who has
-- the address; these rules then only say who may upload, list, replace and remove.
insert into storage.buckets (id, name, public, file_size_limit, allowed_mime_types) values
  ('academy-screenshots', 'academy-screenshots', true, null, '{image/png,image/jpeg,image/webp}'),
  ('avatars', 'avatars', true, 5 * 1024 * 1024, '{image/*}'),
  ('customer-display-media', 'customer-display-media', false, null, '{image/*}'),
  ('product-images', 'product-images', true, null, '{image/*}'),
  ('public', 'public', true, 2 * 1024 * 1024, '{image/*}'),
  ('receipt-logos', 'receipt-logos', true, 2 * 1024 * 1024, '{image/*}'),
  ('system-backups', 'system-backups', false, null, null),
  ('ticket-attachments', 'ticket-attachments', false, 10 * 1024 * 1024, null)
on conflict (id) do nothing;

create policy avatars on storage.objects to authenticated
  using (bucket_id = 'avatars' and (storage.foldername(name))[1] = (select access.caller())::text);

-- Managers of a branch add the logo of its own receipts. The others belong to the company, or to another branch.
create policy receipt_logos_added on storage.objects for insert to authenticated
  with check (bucket_id = 'receipt-logos'
    and (storage.foldername(name))[1] = any ((select access.tenants('manager'))::text[]));
create policy receipt_logos on storage.objects to authenticated
  using (bucket_id = 'receipt-logos' and ((storage.foldername(name))[1] = any ((select access.tenants('office'))::text[])
    or (storage.foldername(name))[1] = any ((select access.tenants('manager'))::text[]) and owner = (select access.caller())));

create policy company_logos on storage.objects to authenticated
  using (bucket_id = 'public' and (storage.foldername(name))[1] = 'customer-logos'
    and (storage.foldername(name))[2] = any ((select access.tenants('admin'))::text[]));

create policy customer_display_media on storage.objects to authenticated
  using (bucket_id = 'customer-display-media'
    and (storage.foldername(name))[1] = any ((select access.tenants('manager'))::text[]));

-- Pictures of all companies lie side by side, so it is the uploader who shows whose one is.
create policy product_images_added on storage.objects for insert to authenticated
  with check (bucket_id = 'product-images' and (select access.tenants('manager', '{manage_products}')) <> '{}');
create policy product_images on storage.objects to authenticated
  using (bucket_id = 'product-images' and owner in (
    select a.user_id from public.user_assignments a
    where a.customer_id = any ((select access.tenants('manager', '{manage_products}'))::uuid[])))
  with check (false);

-- Backups lie in the folder of their company, and in it in that of their store. The server alone adds any.
create policy backups_read on storage.objects for select to authenticated
  using (bucket_id = 'system-backups' and ((storage.foldername(name))[1] = any ((select access.tenants('admin'))::text[])
    or (storage.foldername(name))[2] = any ((select access.branches('admin'))::text[])));
create policy backups_removed on storage.objects for delete to authenticated
  using (bucket_id = 'system-backups' and ((storage.foldername(name))[1] = any ((select access.tenants('admin'))::text[])
    or (storage.foldername(name))[2] = any ((select access.branches('admin'))::text[])));

create policy platform_files on storage.objects to authenticated
  using (bucket_id in ('academy-screenshots', 'product-images', 'system-backups', 'ticket-attachments')
    and (select access.is_operator()));
