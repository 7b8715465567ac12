-- For tables made from here on: what the earlier ones got from loops over the schema.

-- No row can be hung on another account's (see "own_parent"), and a deleted parent finds its rows by an index. Call this
-- for a table that gets a foreign key later.
create procedure private.guard_parents(target text) language plpgsql as $$
declare
  link record;
begin
  for link in
    select attname as column_name, parent.relname as parent,
      exists (
        select from pg_index where indrelid = conrelid and indkey[0] = conkey[1] and indpred is null
      ) as has_index
    from pg_constraint
    join pg_class parent on parent.oid = confrelid
    join pg_attribute on attrelid = conrelid and attnum = conkey[1]
    where contype = 'f' and conrelid = format('public.%I', target)::regclass
      and parent.relnamespace = 'public'::regnamespace
  loop
    execute format(
      'create or replace trigger %1$I after insert or update of %3$I on public.%2$I
       for each row when (new.%3$I is not null) execute function private.own_parent(%3$L, %4$L)',
      'own_' || link.column_name, target, link.column_name, link.parent
    );
    if not link.has_index then
      execute format('create index on public.%I (%I)', target, link.column_name);
    end if;
  end loop;
end
$$;

-- Opens a new table to signed-in owners, each to the rows for which the rule holds. An edit moves "updated_at".
create procedure private.open_to_owners(target text, rule text default 'user_id = (select auth.uid())')
language plpgsql as $$
begin
  execute format('alter table public.%I enable row level security', target);
  execute format('create policy owner on public.%I to authenticated using (%s)', target, rule);
  execute format('grant select, insert, update, delete on public.%I to authenticated', target);
  if exists (
    select from pg_attribute where attrelid = format('public.%I', target)::regclass and attname = 'updated_at'
  ) then
    execute format(
      'create trigger touch_row before update on public.%I for each row execute function private.touch_row()', target
    );
  end if;
  call private.guard_parents(target);
end
$$;
