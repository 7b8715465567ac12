-- Helpers and trigger functions: the REST interface answers for "public" only.
create schema if not exists private;
grant usage on schema private to anon, authenticated, service_role;

-- A call without a session must end in an error. An empty answer would wipe the register's local catalog, so
-- nothing in "public" is open to a client until a migration says so.
alter default privileges in schema public revoke all on tables from anon, authenticated;
alter default privileges in schema public revoke all on sequences from anon, authenticated;
alter default privileges in schema public revoke execute on functions from anon, authenticated;
-- Postgres opens every new function to everybody, which only a rule for all schemas takes back.
alter default privileges revoke execute on functions from public;
alter default privileges in schema private grant execute on functions to authenticated, service_role;
alter default privileges in schema public grant all on tables to service_role;
alter default privileges in schema public grant all on sequences to service_role;
alter default privileges in schema public grant execute on functions to service_role;

-- What the procedures share: who calls, and how rows are read that arrive as JSON.

-- The signed-in account. Procedures that are told an account pass it on: only the caller's own is taken.
create function private.caller(claimed uuid default auth.uid()) returns uuid language plpgsql stable as $$
begin
  if auth.uid() is null then
    raise exception 'Authentication required' using errcode = 'insufficient_privilege';
  end if;
  if claimed is distinct from auth.uid() then
    raise exception 'This account is not the one signed in' using errcode = 'insufficient_privilege';
  end if;
  return claimed;
end
$$;

-- A list or object may come as JSON text. Text that is no JSON counts as nothing.
create function private.unwrap(value jsonb) returns jsonb language plpgsql immutable as $$
begin
  return case when jsonb_typeof(value) = 'string' then (value #>> '{}')::jsonb else value end;
exception when data_exception then
  return null;
end
$$;

-- The row "stored" with the columns that were sent. Empty text and an id that is no uuid count as null, and a null
-- leaves a column alone that must have a value.
create function private.read_row(stored anyelement, sent jsonb) returns anyelement language sql stable as $$
  select jsonb_populate_record(stored, coalesce(jsonb_object_agg(attname, given), '{}'))
  from (
    select attname, attnotnull, coalesce(
      case
        when jsonb_typeof(value) <> 'string' then value
        when value = '""' then null
        when atttypid = 'jsonb'::regtype then private.unwrap(value)
        when atttypid = 'uuid'::regtype and value #>> '{}' !~* '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$' then null
        else value
      end,
      'null'
    ) as given
    from jsonb_each(private.unwrap(sent))
    join pg_attribute on attname = key and attnum > 0
    where attrelid = (select typrelid from pg_type where oid = pg_typeof(stored))
  ) columns
  where not (attnotnull and given = 'null')
$$;

create function public.get_pos_server_time() returns timestamptz
language sql stable set search_path = public, pg_temp as 'select now()';
grant execute on function public.get_pos_server_time to authenticated;

-- What the tables share. Before triggers fire in the order of their names, and "touch_row" must see what the others
-- made of the row.

-- "updated_at" decides which edit of a row is newer, so a time that the client sends is kept: stamping "now" would
-- make the second of two queued offline edits look older than the first.
create function private.touch_row() returns trigger language plpgsql as $$
begin
  if new is distinct from old and new.updated_at is not distinct from old.updated_at then
    new.updated_at := now();
  end if;
  return new;
end
$$;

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

-- No row can be hung on another account's, and a deleted parent finds its rows by an index. Call this for a table that
-- gets a foreign key later. The guard runs after the statement, like the key itself: it may bring a category together
-- with its parent.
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

-- Opens a table to signed-in owners, each to the rows for which the rule holds. An edit moves "updated_at". A row
-- without an owner of its own belongs to whoever sees its parent: the parent's own rule applies inside "exists". What
-- only procedures, triggers and operators write is closed again by a "revoke".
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

-- A sale, ticket or clock-out made offline must not be refused because something it names was deleted meanwhile:
-- an id that the caller cannot see becomes null. Tables with this trigger are opened by hand: it and their row rules do
-- what "guard_parents" does for the others. Arguments: column, table, column, table, ...
create function private.drop_missing_refs() returns trigger language plpgsql as $$
declare
  sent jsonb := to_jsonb(new);
  stored jsonb := case when tg_op = 'UPDATE' then to_jsonb(old) end;
  ref text;
  is_there boolean;
begin
  for position in 0 .. tg_nargs - 1 by 2 loop
    ref := sent ->> tg_argv[position];
    if ref is not null and ref is distinct from stored ->> tg_argv[position] then
      execute format('select exists (select from public.%I where id = $1)', tg_argv[position + 1])
        into is_there using ref::uuid;
      if not is_there then
        new := jsonb_populate_record(new, jsonb_build_object(tg_argv[position], null));
      end if;
    end if;
  end loop;
  return new;
end
$$;

-- A change feed without a filter has each change checked for every listener of every shop, and is told of the rows that
-- other shops delete. So a followed row has an owner to filter by, whatever a register sends or leaves out: its
-- parent's. Arguments: column, table.
create function private.take_owner() returns trigger language plpgsql as $$
begin
  execute format('select user_id from public.%I where id = ($1).%I', tg_argv[1], tg_argv[0])
    into new.user_id using new;
  return new;
end
$$;

-- Devices push whole rows in which unset values are explicit nulls. Where a column must have a value, such a null
-- stands for the stored value, or for the default in a new row. An upsert fires the insert trigger for a stored row
-- too, so the stored values are looked up there. A row that comes without an id is not: to plan that search of a large
-- table takes the database longer than to store the row.
--
-- The trigger function is written out from the table's columns: call this again after adding one.
create procedure private.fill_nulls_of(target text) language plpgsql as $$
declare
  columns text;
  assignments text;
begin
  select
    string_agg(format('new.%I', attname), ', '),
    string_agg(
      format('new.%1$I := coalesce(new.%1$I, stored.%1$I, %2$s);', attname, pg_get_expr(adbin, adrelid)),
      E'\n' order by attnum
    )
  into columns, assignments
  from pg_attribute join pg_attrdef on adrelid = attrelid and adnum = attnum
  where attrelid = format('public.%I', target)::regclass and attnotnull and attgenerated = '' and attname <> 'user_id';

  execute format(
    $function$
      create or replace function private.fill_nulls_%1$s() returns trigger language plpgsql as $body$
      declare
        stored public.%1$I;
      begin
        if num_nulls(%2$s) > 0 then
          if tg_op = 'UPDATE' then
            stored := old;
          elsif new.id is not null then
            select * into stored from public.%1$I where id = new.id;
          end if;
          %3$s
        end if;
        return new;
      end
      $body$
    $function$,
    target, columns, assignments
  );
  execute format(
    'create or replace trigger fill_nulls before insert or update on public.%1$I
     for each row execute function private.fill_nulls_%1$s()',
    target
  );
end
$$;
