-- Triggers of one kind for many tables. Before triggers fire in the order of their names, and "touch_row" must see
-- what the others made of the row.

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

do $$
declare
  name text;
begin
  for name in
    select table_name from information_schema.columns
    where table_schema = 'public' and column_name = 'updated_at'
  loop
    execute format(
      'create trigger touch_row before update on public.%I for each row execute function private.touch_row()', name
    );
  end loop;
end
$$;

-- Devices push whole rows in which unset values are explicit nulls. Where a column must have a value, such a null
-- stands for the stored value, or for the default in a new row. An upsert fires the insert trigger for a stored row
-- too, so the stored values are looked up there.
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
          else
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

call private.fill_nulls_of('pos_items');
call private.fill_nulls_of('pos_variations');
call private.fill_nulls_of('pos_categories');
call private.fill_nulls_of('pos_departments');
call private.fill_nulls_of('pos_units');
call private.fill_nulls_of('pos_discounts');
call private.fill_nulls_of('pos_variation_recipes');
call private.fill_nulls_of('customers');
call private.fill_nulls_of('payment_items');
call private.fill_nulls_of('saved_order_items');

-- A sale, ticket or clock-out made offline must not be refused because something it names was deleted meanwhile:
-- an id that the caller cannot see becomes null. Arguments: column, table, column, table, ...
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

create trigger drop_missing_refs before insert or update on public.payments
  for each row execute function private.drop_missing_refs('customer_id', 'customers');
create trigger drop_missing_refs before insert or update on public.payment_items
  for each row execute function private.drop_missing_refs(
    'item_id', 'pos_items', 'variation_id', 'pos_variations'
  );
create trigger drop_missing_refs before insert or update on public.saved_order_items
  for each row execute function private.drop_missing_refs(
    'item_id', 'pos_items', 'variation_id', 'pos_variations'
  );
create trigger drop_missing_refs before insert or update on public.saved_orders
  for each row execute function private.drop_missing_refs(
    'customer_id', 'customers', 'table_id', 'pos_tables',
    'assigned_to', 'team_members', 'created_by', 'team_members', 'completed_by', 'team_members'
  );
create trigger drop_missing_refs before insert or update on public.clock_sessions
  for each row execute function private.drop_missing_refs('team_member_id', 'team_members');
create trigger drop_missing_refs before insert or update on public.shift_logs
  for each row execute function private.drop_missing_refs(
    'team_member_id', 'team_members', 'shift_id', 'pos_shifts'
  );
