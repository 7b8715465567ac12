-- Both buckets are public, because stored addresses are opened without signing in.
do $$
begin
  if to_regclass('storage.objects') is null then
    return;
  end if;

  insert into storage.buckets (id, name, public, allowed_mime_types)
  values ('pos', 'pos', true, array['image/*']), ('expense-attachments', 'expense-attachments', true, null)
  on conflict (id) do update set public = excluded.public, allowed_mime_types = excluded.allowed_mime_types;

  create policy "Add item images and own logos" on storage.objects for insert to authenticated with check (
    bucket_id = 'pos' and (
      (storage.foldername(name))[1] = 'item-images'
      or (storage.foldername(name))[1:2] = array['business-logos', (select auth.uid())::text]
    )
  );
  create policy "See own logos" on storage.objects for select to authenticated using (
    bucket_id = 'pos' and (storage.foldername(name))[1:2] = array['business-logos', (select auth.uid())::text]
  );
  create policy "Delete own logos" on storage.objects for delete to authenticated using (
    bucket_id = 'pos' and (storage.foldername(name))[1:2] = array['business-logos', (select auth.uid())::text]
  );
  create policy "Add expense attachments" on storage.objects for insert to authenticated with check (
    bucket_id = 'expense-attachments'
  );
end
$$;
