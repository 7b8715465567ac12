-- As before, but a row that comes without an id is not looked up: to plan that search of a large table takes the
-- database longer than to store the row.
create or replace procedure private.fill_nulls_of(target text) language plpgsql as $$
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

do $$
declare
  name text;
begin
  for name in select relname from pg_trigger join pg_class on pg_class.oid = tgrelid where tgname = 'fill_nulls' loop
    call private.fill_nulls_of(name);
  end loop;
end
$$;
