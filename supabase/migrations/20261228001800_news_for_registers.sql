-- The catalog

-- What has changed in a catalog since a register last read it. "updated_at" cannot tell: it is the time of the edit,
-- and a device sends an edit hours after it was made. So each change leaves the number of its transaction here, for as
-- long as the row had this owner and item.
create table private.catalog_log (
  user_id uuid,
  row_id uuid not null,
  kind text not null,
  -- Of a variation: it is read anew with its item.
  item_id uuid,
  changed_in xid8 not null,
  -- The last transaction in which the row came to a place or left it, be it by being switched on or off.
  moved_in xid8,
  unique nulls not distinct (user_id, row_id, item_id)
);
create index on private.catalog_log (user_id, changed_in);

-- Only the entry of a row that the transaction has changed, and so holds, is written: nobody waits for it who would not
-- wait for the row. Definer, because the log is closed to clients.
create function private.log_catalog_change() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  now_in xid8 := pg_current_xact_id();
  has_moved boolean := tg_op <> 'UPDATE'
    or (old.user_id, old.location_id, old.is_active) is distinct from (new.user_id, new.location_id, new.is_active);
  old_item uuid;
  new_item uuid;
begin
  if tg_op = 'UPDATE' and new is not distinct from old then
    return null;
  end if;
  if tg_table_name = 'pos_variations' then
    old_item := old.item_id;
    new_item := new.item_id;
  end if;
  insert into private.catalog_log as log (user_id, row_id, kind, item_id, changed_in, moved_in)
  select distinct place.user_id, place.row_id, tg_table_name, place.item_id, now_in, case when has_moved then now_in end
  from (values (old.user_id, old.id, old_item), (new.user_id, new.id, new_item)) place (user_id, row_id, item_id)
  where place.row_id is not null
  on conflict (user_id, row_id, item_id) do update
  set changed_in = excluded.changed_in, moved_in = coalesce(excluded.moved_in, log.moved_in);
  return null;
end
$$;

do $$
declare
  name text;
begin
  foreach name in array array[
    'pos_items', 'pos_variations', 'pos_categories', 'pos_departments', 'pos_units', 'pos_discounts'
  ] loop
    execute format(
      'create trigger log_catalog_change after insert or update or delete on public.%I
       for each row execute function private.log_catalog_change()',
      name
    );
  end loop;
end
$$;

-- The caller's entries by transactions that had not ended when "since" was taken, however long ago they began.
create function private.catalog_changes_since(since pg_snapshot)
returns table (row_id uuid, kind text, item_id uuid, has_moved boolean)
language sql stable security definer set search_path = public, pg_temp as $$
  select row_id, kind, item_id, moved_in is not null and not pg_visible_in_snapshot(moved_in, since)
  from private.catalog_log
  where (user_id = auth.uid() or user_id is null)
    and changed_in >= pg_snapshot_xmin(since) and not pg_visible_in_snapshot(changed_in, since)
    -- In a restored database, the numbers of the old one may be still to come.
    and changed_in < pg_snapshot_xmax(pg_current_snapshot())
$$;

-- The rows of a location's catalog that have changed since the answer whose "next" is given, and those of the ids in
-- "p_also", as they are now; "gone" are those that it does not have any more. An item comes with all its variations.
-- What a row names and a register does not have is null. "counts" are of the whole catalog.
--
-- All of one answer is one view of the database: a transaction that it cannot see yet is told the next time. Where
-- "rest" is set, "p_after" asks for the items that follow it, and for nothing else. Without "p_since", or when it is
-- from before the database was restored, there is only "next", for a read of the whole catalog that begins after it.
create function public.catalog_changes(
  p_location_id uuid,
  p_since text default null,
  p_also uuid[] default '{}',
  p_after uuid default null,
  p_most integer default 500
) returns jsonb language plpgsql stable set search_path = public, pg_temp as $$
declare
  history text := (select system_identifier || '.' || timeline_id from pg_control_system(), pg_control_checkpoint());
  next text := history || ' ' || pg_current_snapshot();
  since pg_snapshot;
begin
  perform private.caller();
  if p_since is null or split_part(p_since, ' ', 1) <> history then
    return jsonb_build_object('next', next);
  end if;
  since := split_part(p_since, ' ', 2);

  return (
    with logged as materialized (
      select * from private.catalog_changes_since(since)
    ),
    -- What names these has changed for a register, too.
    named as materialized (
      select row_id as id from logged where has_moved and kind in ('pos_categories', 'pos_departments', 'pos_units')
    ),
    changed as materialized (
      select coalesce(item_id, row_id) as id from logged
      union select unnest(p_also)
      union select i.id from named join pos_items i on i.category_id = named.id
      union select i.id from named join pos_items i on i.department_id = named.id
      union select i.id from named join pos_items i on i.unit_id = named.id
      union select v.item_id from named join pos_variations v on v.unit_id = named.id
      union select c.id from named join pos_categories c on c.parent_id = named.id
      union select c.id from named join pos_categories c on c.department_id = named.id
    ),
    categories as materialized (
      select * from pos_categories where location_id = p_location_id and is_active
    ),
    departments as materialized (
      select * from pos_departments where location_id = p_location_id and is_active
    ),
    units as materialized (
      select * from pos_units where is_active and is_system = (user_id is null)
    ),
    discounts as materialized (
      select * from pos_discounts where location_id = p_location_id and is_active
    ),
    -- One without an active variation cannot be sold.
    items as materialized (
      select id from pos_items i
      where id in (select id from changed) and location_id = p_location_id and is_active
        and exists (select from pos_variations where item_id = i.id and is_active)
    ),
    page as materialized (
      select * from items where p_after is null or id > p_after order by id limit p_most
    )
    select jsonb_build_object(
      'next', next,
      'rest', (select id from page order by id offset p_most - 1),
      'items', (
        select coalesce(jsonb_agg(jsonb_strip_nulls(to_jsonb(i) || jsonb_build_object(
          'category_id', (select id from categories where id = i.category_id),
          'department_id', (select id from departments where id = i.department_id),
          'unit_id', (select id from units where id = i.unit_id),
          'variations', (
            select jsonb_agg(
              to_jsonb(v) || jsonb_build_object('unit_id', (select id from units where id = v.unit_id))
              order by v.created_at, v.id
            )
            from pos_variations v where v.item_id = i.id and v.is_active
          )
        ))), '[]')
        from page join pos_items i using (id)
      )
    ) || case when p_after is null then jsonb_build_object(
      'categories', (
        select coalesce(jsonb_agg(to_jsonb(c) || jsonb_build_object(
          'parent_id', (select id from categories where id = c.parent_id),
          'department_id', (select id from departments where id = c.department_id)
        )), '[]')
        from categories c where id in (select id from changed)
      ),
      'departments', (
        select coalesce(jsonb_agg(d), '[]') from departments d where id in (select id from changed)
      ),
      'units', (
        select coalesce(jsonb_agg(u), '[]') from units u where id in (select id from changed)
      ),
      'discounts', (
        select coalesce(jsonb_agg(d), '[]') from discounts d where id in (select id from changed)
      ),
      'gone', (
        select coalesce(jsonb_agg(id), '[]') from (
          select row_id as id from logged where has_moved and item_id is null
          union select unnest(p_also)
          union select id from pos_items where id in (select id from changed) and location_id = p_location_id
          except select id from items
          except select id from categories
          except select id from departments
          except select id from units
          except select id from discounts
        ) gone
      ),
      'counts', (
        select jsonb_build_object(
          'pos_items', count(distinct i.id),
          'pos_variations', count(*),
          'pos_categories', (select count(*) from categories),
          'pos_departments', (select count(*) from departments),
          'pos_units', (select count(*) from units where not is_system),
          'pos_discounts', (select count(*) from discounts)
        )
        from pos_variations v join pos_items i on i.id = v.item_id
        where i.location_id = p_location_id and i.is_active and v.is_active
      )
    ) else '{}' end
  );
end
$$;

-- Lists and sales that a register reads again only when they have changed

-- There may be as many links as items. A register reads them again only when this sum over them is not that of its own
-- copies (src/services/domain/shared/item-links.ts). Ids are random: their first digits do for a hash, which a slow
-- device would take a second for. Of a link that changes in its place, the sum changes too.
create function public.sum_item_links(p_table text, p_location_id uuid default null) returns bigint
language sql stable set search_path = public, pg_temp as $$
  select coalesce(sum(
    ('x' || left(id::text, 7))::bit(28)::bigint
    * (('x' || left(item_id::text, 5))::bit(20)::bigint + ('x' || left(other_id::text, 5))::bit(20)::bigint + sort_order)
    % 2147483647
  ), 0)::bigint
  from (
    select id, item_id, tax_id as other_id, 0 as sort_order from pos_tax_items
    where p_table = 'pos_tax_items' and user_id = private.caller()
      and (p_location_id is null or location_id = p_location_id)
    union all
    select id, item_id, group_id, sort_order from pos_item_modifier_groups
    where p_table = 'pos_item_modifier_groups' and user_id = private.caller()
  ) links
$$;

-- For each table that a register keeps a list of, a sum over the caller's rows that is another as soon as one of them
-- has been written, added or deleted. A register reads a list again only when its sum is not that of the last time
-- (src/services/domain/shared/list-sums.ts). A row's time would not do: a device sends an edit long after it was made.
create function public.sum_lists() returns jsonb
language sql stable set search_path = public, pg_temp as $$
  with written (list, row) as (
    select 'profiles', id || ' ' || xmin from profiles where id = private.caller()
    union all select 'team_members', id || ' ' || xmin from team_members where business_owner_id = private.caller()
    union all select 'job_roles', id || ' ' || xmin from job_roles where business_owner_id = private.caller()
    union all select 'pos_taxes', id || ' ' || xmin from pos_taxes where user_id = private.caller()
    union all select 'pos_modifier_groups', id || ' ' || xmin from pos_modifier_groups where user_id = private.caller()
    union all select 'pos_modifier_options', id || ' ' || xmin from pos_modifier_options where user_id = private.caller()
  )
  select coalesce(jsonb_object_agg(list, total), '{}')
  from (select list, sum(hashtext(row)::bigint) as total from written group by list) sums
$$;

-- What a register asks before it reads sales again: for each day of UTC, how many sales there are, how many rows with
-- their lines and parts, and a sum over the versions of those rows. Every change of a row gives it another version,
-- whatever the row says of its time, and a transaction that ends late is seen when it has ended.
create function public.get_sales_marks(
  p_user_id uuid,
  p_start timestamptz,
  p_end timestamptz,
  p_location_id uuid default null,
  p_member_id uuid default null
) returns jsonb language sql stable set search_path = public, pg_temp as $$
  select coalesce(jsonb_object_agg(day, jsonb_build_array(sales, entries, versions)), '{}')
  from (
    select
      floor(extract(epoch from created_at) / 86400)::integer as day,
      count(*) as sales,
      sum(1 + lines.entries + parts.entries) as entries,
      sum(hashtext(concat(sale.id, ' ', sale.xmin)) + lines.versions + parts.versions) as versions
    from payments sale
    cross join lateral (
      select count(*) as entries, coalesce(sum(hashtext(concat(id, ' ', xmin))), 0) as versions
      from payment_items where payment_id = sale.id
    ) lines
    cross join lateral (
      select count(*) as entries, coalesce(sum(hashtext(concat(id, ' ', xmin))), 0) as versions
      from payment_parts where payment_id = sale.id
    ) parts
    where user_id = private.caller(p_user_id) and created_at >= p_start and created_at < p_end
      and (p_location_id is null or location_id = p_location_id)
      and (p_member_id is null or team_member_id = p_member_id)
    group by 1
  ) days
$$;

-- Change feeds

-- What changes at one register holds at those that are open, too.
do $$
declare
  name text;
  is_followed boolean := exists (select from pg_publication where pubname = 'supabase_realtime');
begin
  foreach name in array array[
    'pos_locations', 'team_members', 'job_roles', 'clock_sessions', 'shift_logs', 'clock_event_sync_receipts',
    'pos_departments', 'pos_categories', 'pos_items', 'pos_variations', 'pos_discounts', 'pos_taxes', 'pos_tax_items',
    'pos_modifier_groups', 'pos_modifier_options', 'pos_item_modifier_groups',
    'pos_recipes', 'pos_recipe_components', 'pos_storage_items',
    'payments', 'payment_items', 'payment_parts',
    'pos_tables', 'saved_orders', 'saved_order_items', 'location_ticket_action_policies', 'menu_order_inquiries',
    'user_notifications'
  ] loop
    -- A delete event carries the whole old row here, so that it passes a feed's filter.
    execute format('alter table public.%I replica identity full', name);
    if is_followed then
      execute format('alter publication supabase_realtime add table public.%I', name);
    end if;
  end loop;
  if is_followed then
    alter publication supabase_realtime add table public.location_pos_policies, public.app_broadcast_notifications;
  end if;
end
$$;

grant execute on function
  public.catalog_changes, public.sum_item_links, public.sum_lists, public.get_sales_marks
to authenticated;
