-- An item is saved with its variations, all or nothing.
insert into private.form_lists values ('pos_variations', 'pos_items', 'item_id', 'id', true);

-- A deleted category is gone. One that is only switched off can be edited.
update private.form_records set has_switch = true where name = 'pos_categories';
