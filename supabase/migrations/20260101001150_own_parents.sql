-- Foreign keys look past the row rules. A stranger who knows an id could hang a row on it, which would keep its owner
-- from deleting it, or take the place of the owner's own. So a parent that the caller cannot see counts as missing.
-- Arguments: column, table.
create function private.own_parent() returns trigger language plpgsql as $$
declare
  is_there boolean;
begin
  execute format('select exists (select from public.%I where id = ($1).%I)', tg_argv[1], tg_argv[0])
    into is_there using new;
  if not is_there then
    raise exception 'insert or update on table "%" violates foreign key constraint "%_%_fkey"',
      tg_table_name, tg_table_name, tg_argv[0] using errcode = 'foreign_key_violation';
  end if;
  return null;
end
$$;

-- After the statement, like the keys themselves: it may bring a category together with its parent. Sales, tickets and
-- clock data are left out: "drop_missing_refs" and their row rules see to theirs.
do $$
declare
  link record;
begin
  for link in
    select child.relname as child, attname as column_name, parent.relname as parent
    from pg_constraint
    join pg_class child on child.oid = conrelid
    join pg_class parent on parent.oid = confrelid
    join pg_attribute on attrelid = conrelid and attnum = conkey[1]
    where contype = 'f' and child.relnamespace = 'public'::regnamespace and parent.relnamespace = child.relnamespace
      and not exists (select from pg_trigger where tgrelid = conrelid and tgname = 'drop_missing_refs')
  loop
    execute format(
      'create trigger %1$I after insert or update of %3$I on public.%2$I
       for each row when (new.%3$I is not null) execute function private.own_parent(%3$L, %4$L)',
      'own_' || link.column_name, link.child, link.column_name, link.parent
    );
  end loop;
end
$$;
