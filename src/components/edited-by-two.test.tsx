/*
 * Checks that two people can change the same record without losing each other's work. The first
 * half opens a real form for each entry of FORMS while a colleague writes the same row directly to
 * the table, and runs four tests on it: a slow line, a lost network, a clash on one column, and a
 * deletion. The second half does the same for lists that hang on a record, calling the services
 * with the list as it was loaded. One test compares FORMS with the database's own register of form
 * records, so a new kind of record cannot be forgotten.
 */
import { act, fireEvent, screen, waitFor } from '@testing-library/react-native'
import { type ReactElement, useState } from 'react'

import { createDatabase } from '@test/database'
import { fill, press, renderScreen } from '@test/render-screen'
import { type Shop, signInToShop } from '@test/shop'
import { alerts, answerAlert } from '@test/notices'
import { goOffline } from '@test/owner-session'
import {
  createModifierGroup,
  setItemModifierGroups,
  updateModifierGroup,
} from '@/services/domain/modifier-service/changes'
import type { CustomerRow } from '@/services/domain/customer-service/records'
import { updateItem } from '@/services/domain/pos-service/update-item'
import { createTax, updateTax } from '@/services/domain/tax-service'
import type { CatalogItem, Category } from '@/types/catalog'
import type { Expense, Vendor } from '@/types/expense'
import type { TeamMember } from '@/types/team'
import type { Location } from '@/types/location'
import { syncAndCatchUp } from '@/services/app/sync-and-catch-up'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { changesBetween, NO_EDIT } from '@/utils/changes'
import { pause } from '@/utils/time'

import { EditCategoryModal } from './categories/form/EditCategoryModal'
import { CreateCustomerScreen } from './customers/CreateCustomerScreen'
import { DepartmentsTab } from './departments/DepartmentsTab'
import { DiscountScreen } from './discounts/DiscountScreen'
import { EditExpenseModal } from './expenses/bill/BillForm'
import { EditVendorModal } from './expenses/vendor/EditVendorModal'
import { CreateEditLocationModal } from './locations/CreateEditLocationModal'
import { ModifiersManagement } from './modifiers/ModifiersManagement'
import { EditItemModal } from './item-editor/EditItemModal'
import { ManageFloorsTables } from './tables/ManageFloorsTables'
import { TaxesScreen } from './taxes/TaxesScreen'
import { TeamMemberEditModal } from './team/TeamMemberEditModal'
import { UnitsTab } from './units/UnitsTab'

/** A form that one person has open while a colleague writes the same record elsewhere. */
interface OpenForm {
  /**
   * Must be a table that the backend registers as a form record, and may stand in FORMS once.
   */
  table: string
  /** As both of them found it. */
  row: object
  /**
   * An element is a whole screen, from which `open` leads to the form. A function draws the form
   * itself, gets the stored row and is closed by `onClose`.
   */
  shown: ReactElement | ((row: never, onClose: () => void) => ReactElement)
  /** What is pressed to open the form. */
  open?: (string | RegExp)[]
  /**
   * The label of the field. It also tells whether the form is open, so it must not appear on the
   * screen behind it.
   */
  field: string | RegExp
  /** Typed into the field. */
  typed: string
  /**
   * The column that `field` is stored in. It must not occur in `beside`, or the colleague's other
   * changes would clash with the typed one.
   */
  column: string
  /** What the colleague makes of that same column. */
  theirs: string | number
  /**
   * The full sentence the app shows, with the colleague's value first and the typed one after it.
   */
  told: string
  /** What the colleague changes besides. */
  beside: object
  /**
   * The label of the save button, 'Save' if left out.
   */
  save?: string
  /** An alert tells how the save ended. */
  hasAlert?: true
  /** It closes as it is saved, and a toast tells how that ended. */
  closesAtOnce?: true
  /** A save without a network waits on this device. */
  savesOffline?: true
  /** Deleted for good, not switched off. */
  isRemoved?: true
}

/**
 * The keys end up in the names of the tests, as in "an open tax".
 */
const FORMS: Record<string, OpenForm> = {
  tax: {
    table: 'pos_taxes',
    row: { name: 'Levy', rate: 5 },
    shown: <TaxesScreen />,
    open: ['Edit'],
    field: 'Tax name',
    typed: 'Excise',
    column: 'name',
    theirs: 'Toll',
    told: 'Name was changed to Toll by somebody else meanwhile. It is now Excise.',
    beside: { rate: 7.5, collection_method: 'inclusive' },
  },
  'modifier group': {
    table: 'pos_modifier_groups',
    row: { name: 'Milk', max_selection: 2 },
    shown: <ModifiersManagement />,
    open: ['Edit Milk'],
    field: 'Group name',
    typed: 'Milks',
    column: 'name',
    theirs: 'Dairy',
    told: 'Name was changed to Dairy by somebody else meanwhile. It is now Milks.',
    beside: { type: 'modifier', is_required: true, min_selection: 1 },
    save: 'Save changes',
  },
  department: {
    table: 'pos_departments',
    row: { name: 'Bar', description: 'Drinks' },
    shown: <DepartmentsTab />,
    open: [/^Bar/, 'More', 'Edit department'],
    field: 'Department Name',
    typed: 'Pub',
    column: 'name',
    theirs: 'Tavern',
    told: 'Name was changed to Tavern by somebody else meanwhile. It is now Pub.',
    beside: { description: 'Beer and wine' },
  },
  discount: {
    table: 'pos_discounts',
    row: { name: 'Staff', type: 'percentage', amount: 10 },
    shown: <DiscountScreen />,
    open: [/^Staff/],
    field: 'Value',
    typed: '12',
    column: 'amount',
    theirs: 20,
    told: 'Amount was changed to 20 by somebody else meanwhile. It is now 12.',
    beside: { name: 'Team', apply_after_tax: true },
  },
  floor: {
    table: 'pos_floors',
    row: { name: 'Hall', description: 'Quiet' },
    shown: <ManageFloorsTables />,
    open: ['Edit Hall'],
    field: /^Floor name/,
    typed: 'Main hall',
    column: 'name',
    theirs: 'Ground floor',
    told: 'Name was changed to Ground floor by somebody else meanwhile. It is now Main hall.',
    beside: { description: 'Loud' },
    save: 'Save changes',
  },
  table: {
    table: 'pos_tables',
    row: { name: 'T1', seats: 2 },
    shown: <ManageFloorsTables />,
    open: ['Edit T1'],
    field: /^Table name/,
    typed: 'A1',
    column: 'name',
    theirs: 'B1',
    told: 'Name was changed to B1 by somebody else meanwhile. It is now A1.',
    beside: { seats: 6, status: 'reserved' },
    save: 'Save changes',
  },
  customer: {
    table: 'customers',
    row: { first_name: 'Neema', last_name: 'Joseph', phone_number: '+255754210336' },
    // Gets the id alone, whereas the vendor form below is handed the whole row.
    shown: ({ id }: CustomerRow, onClose) => (
      <CreateCustomerScreen customerIdOverride={id} onClose={onClose} />
    ),
    field: 'Last Name',
    typed: 'Mushi',
    column: 'last_name',
    theirs: 'Joel',
    told: 'Last name was changed to Joel by somebody else meanwhile. It is now Mushi.',
    beside: { phone_number: '+255754000000', city: 'Moshi' },
    save: 'Update customer',
    isRemoved: true,
  },
  vendor: {
    table: 'pos_vendors',
    row: { name: 'Dairy', phone: '0754' },
    shown: (vendor: Vendor, onClose) => <EditVendorModal vendor={vendor} onClose={onClose} />,
    field: 'Vendor name',
    typed: 'Dairy Ltd',
    column: 'name',
    theirs: 'Milk',
    told: 'Name was changed to Milk by somebody else meanwhile. It is now Dairy Ltd.',
    beside: { phone: '0755', email: 'milk@example.com' },
    save: 'Save vendor',
    isRemoved: true,
  },
  bill: {
    table: 'pos_expenses',
    row: { amount: 100, category: 'inventory', expense_type: 'one_time', due_date: '2026-01-05' },
    shown: (expense: Expense, onClose) => <EditExpenseModal expense={expense} onClose={onClose} />,
    field: /^Message/,
    typed: 'Soon',
    column: 'message',
    theirs: 'Later',
    told: 'Message was changed to Later by somebody else meanwhile. It is now Soon.',
    beside: { amount: 250.5, due_date: '2026-02-05' },
    save: 'Save bill',
    isRemoved: true,
  },
  'team member': {
    table: 'team_members',
    row: { preferred_name: 'Ada', mobile_number: '0754', pin_code: '2468' },
    // The type of the row is named here by hand: `shown` is declared with `never`, so each entry
    // can state its own.
    shown: ({ id }: TeamMember, onClose) => <TeamMemberEditModal memberId={id} onClose={onClose} />,
    field: 'Phone number',
    typed: '0755',
    column: 'mobile_number',
    theirs: '0756',
    told: 'Mobile number was changed to 0756 by somebody else meanwhile. It is now 0755.',
    beside: { is_active: false, pin_code: '1357' },
    save: 'Update team member',
    hasAlert: true,
    isRemoved: true,
  },
  location: {
    table: 'pos_locations',
    row: { name: 'Olive', business_name: 'Olive', nickname: 'Harbour', city: 'Tanga' },
    shown: (location: Location, onClose) => <CreateEditLocationModal location={location} onClose={onClose} />,
    field: 'Location nickname',
    typed: 'Quay',
    column: 'nickname',
    theirs: 'Pier',
    told: 'Nickname was changed to Pier by somebody else meanwhile. It is now Quay.',
    beside: { name: 'Olive Grill', address_line_1: '2 Dock Road', report_day_cutoff: '04:00' },
  },
  item: {
    table: 'pos_items',
    row: { name: 'Tea', price: 500, tile_color: '#009844', track_stock: false },
    // The sheet is told that it is visible; closing it is left to `Opened`, which unmounts it.
    shown: (item: CatalogItem, onClose) => <EditItemModal isVisible item={item} onClose={onClose} />,
    field: 'Item name',
    typed: 'Chai',
    column: 'name',
    theirs: 'Black tea',
    told: 'Name was changed to Black tea by somebody else meanwhile. It is now Chai.',
    beside: { description: 'Hot', price: 600, tile_color: '#9B0027', is_taxable: false },
    savesOffline: true,
  },
  category: {
    table: 'pos_categories',
    row: { name: 'Drinks' },
    shown: (category: Category, onClose) => <EditCategoryModal category={category} onClose={onClose} />,
    field: 'Category name',
    typed: 'Beverages',
    column: 'name',
    theirs: 'Teas',
    told: 'Name was changed to Teas by somebody else meanwhile. It is now Beverages.',
    beside: { description: 'Hot', tile_color: '#009844' },
    isRemoved: true,
    savesOffline: true,
  },
  unit: {
    table: 'pos_units',
    row: { name: 'Sack', abbreviation: 'sk', precision: 1 },
    shown: <UnitsTab />,
    open: ['Sack (sk), .0'],
    field: '.00000',
    typed: '5',
    column: 'precision',
    theirs: 2,
    told: 'Precision was changed to 2 by somebody else meanwhile. It is now 5.',
    beside: { name: 'Bag', abbreviation: 'bg' },
    closesAtOnce: true,
    savesOffline: true,
  },
}

/** A form that its route or list would open and close. */
function Opened({ draw }: { draw: (onClose: () => void) => ReactElement }) {
  // Starts open, and once closed it stays closed for the rest of the test.
  const [isOpen, setOpen] = useState(true)
  // Unmounting takes the field off the screen, which is what `isClosed` waits for.
  return isOpen ? draw(() => setOpen(false)) : null
}

/** Adds the records without which this one cannot exist. */
async function addBeneath(shop: Shop, table: string): Promise<object> {
  // A location belongs to no other location, so it gets no `location_id`.
  if (table === 'pos_locations') return {}
  const place = { location_id: shop.locationId }
  // An item ends up with both keys: the shop's location and a category made for it.
  if (table === 'pos_items')
    return { ...place, category_id: await shop.add('pos_categories', { name: 'Drinks' }) }
  // A bill needs a vendor, who belongs to the same location; the remaining tables need the
  // location alone.
  return table === 'pos_expenses'
    ? { ...place, vendor_id: await shop.add('pos_vendors', { name: 'Dairy', ...place }) }
    : place
}

/**
 * Signs in, stores the record, opens its form and returns the handles for both people: `save` acts
 * for the operator, the others for the colleague. The form has been filled when this resolves, so
 * a later `changeElsewhere` comes after what the operator has seen.
 */
async function openForm(form: OpenForm) {
  const { table, row, shown, open = [], field, typed, save = 'Save', hasAlert, isRemoved } = form
  const shop = await signInToShop()
  const beneath = await addBeneath(shop, table)
  const id = await shop.add(table, { ...row, ...beneath })
  if (table === 'pos_modifier_groups') await shop.add('pos_modifier_options', { group_id: id, name: 'Oat' })
  // Comes after all rows are added, so that the screens find them in the catalog.
  await shop.loadCatalog()
  // Gives undefined once the row is gone, which the deletion test relies on.
  const read = async () => (await shop.read(table, { id }))![0]
  // The row's type differs from entry to entry; `never` fits the parameter of each `shown`.
  const stored = (await read()) as never
  await renderScreen(
    typeof shown === 'function' ? <Opened draw={(onClose) => shown(stored, onClose)} /> : shown,
  )
  for (const button of open) await press(button)
  // Waits until the form is there, and keeps the field to learn below what kind it is.
  const control = await screen.findByLabelText(field)
  const changeElsewhere = (fields: object) =>
    shop.client.from(table).update(fields).eq('id', id).throwOnError()
  return {
    userId: shop.userId,
    read,
    changeElsewhere,
    // Does what the app's own deletion leaves behind: no row for some tables, a row with
    // `is_active` false for the others.
    deleteElsewhere: () =>
      isRemoved
        ? shop.client.from(table).delete().eq('id', id).throwOnError()
        : changeElsewhere({ is_active: false }),
    async save() {
      // A radio is pressed, not typed into. For the unit, '.00000' is pressed and `typed` merely
      // names the precision expected from it, 5.
      if (control.props.accessibilityRole === 'radio') await press(field, 'radio')
      else await fill(field, typed)
      // This is the button's label from above, not the method around it.
      await press(save)
      // The alert is answered here, so callers find the form free again, whether the save
      // succeeded or not.
      if (hasAlert) await answerAlert()
    },
  }
}

/**
 * Restoring all mocks also ends a slow line that a failed test has left behind. The network state
 * is reported separately, because the app does not learn it from the mocks.
 */
function returnOnline() {
  jest.restoreAllMocks()
  reportNetworkState({ isConnected: true, isInternetReachable: true })
}
afterEach(returnOnline)

/**
 * Counts the matches instead of looking one up, since a lookup would throw when the field is gone.
 */
const isClosed = ({ field }: OpenForm) =>
  waitFor(() => expect(screen.queryAllByLabelText(field)).toHaveLength(0))

describe.each(Object.entries(FORMS))('an open %s', (_, form) => {
  // What the typed value must look like in the table. A number from the colleague marks a numeric
  // column: '12' becomes 12 for a discount, while the phone number '0755' stays text.
  const mine = { [form.column]: typeof form.theirs === 'number' ? Number(form.typed) : form.typed }

  test('keeps what a colleague changes while it is being saved over a slow line', async () => {
    const record = await openForm(form)
    // Started after the form is open, so that just the two competing writes are delayed.
    const endSlowLine = slowLine()
    // Both writes are under way together, and the result must not depend on which arrives first.
    await Promise.all([record.save(), record.changeElsewhere(form.beside)])
    await isClosed(form)
    // Polled, because a form that closes at once is gone before its write has arrived.
    await waitFor(async () => expect(await record.read()).toMatchObject({ ...form.beside, ...mine }))
    endSlowLine()
  })

  test('keeps what a colleague has changed before it is saved, also without a network', async () => {
    const record = await openForm(form)
    // The open form does not know of this change and still holds the old values.
    await record.changeElsewhere(form.beside)
    await act(async () => goOffline())
    await record.save()
    if (form.savesOffline) {
      // The save is kept on the device, so the form may close without a network.
      await isClosed(form)
      returnOnline()
      // Sends the waiting save. It must carry the changed column alone, or it would put old values
      // over the colleague's.
      await act(() => syncAndCatchUp(record.userId))
    } else {
      // Forms tell of a missing network in two ways, by an alert or by a text on the screen.
      const isTold = () => alerts().length > 0 || screen.queryAllByText(/^No connection/).length > 0
      // Where the save ends in an alert, `save` has already waited for it and answered it.
      if (!form.hasAlert) await waitFor(() => expect(isTold()).toBe(true))
      returnOnline()
      // Pressed without filling the field again: the entries must have outlasted the failed save.
      await press(form.save ?? 'Save')
    }
    await waitFor(async () => expect(await record.read()).toMatchObject({ ...form.beside, ...mine }))
  })

  test('tells which value of a colleague it has replaced', async () => {
    const record = await openForm(form)
    // The same column this time, so one of the two values has to give way.
    await record.changeElsewhere({ [form.column]: form.theirs })
    await record.save()
    await screen.findByText(form.told)
    await isClosed(form)
    // The later save wins, and the operator has been told what it replaced.
    expect(await record.read()).toMatchObject(mine)
  })

  test('says that its record was deleted, and does not bring it back', async () => {
    const record = await openForm(form)
    await record.deleteElsewhere()
    await record.save()
    // More than one match is allowed, as the notice may be shown in several places.
    await screen.findAllByText(/deleted meanwhile/)
    // The form stays open with what was typed; one that closes at once has no field left to look
    // at.
    if (!form.closesAtOnce) expect(screen.getByLabelText(form.field).props.value).toBe(form.typed)
    const left = await record.read()
    // Either there is no row, or it is still switched off with its first values: the typed one
    // must not have been written.
    if (form.isRemoved) expect(left).toBeUndefined()
    else expect(left).toMatchObject({ ...form.row, is_active: false })
  })
})

/** Tested with their own screens. */
const TRIED_ELSEWHERE = ['job_roles', 'pos_recipes', 'pos_variations', 'profiles']

// Both lists are sorted and compared whole, so a table that is missing, superfluous or listed
// twice fails the test.
test('each record that forms change is tried by two people', async () => {
  const backend = await createDatabase()
  const { rows } = await backend.query<{ name: string }>(
    'select name from private.form_records order by name',
  )
  // Closed before the comparison, so a failure does not leave the database open.
  await backend.close()
  const tried = [...Object.values(FORMS).map(({ table }) => table), ...TRIED_ELSEWHERE]
  expect(tried.sort()).toEqual(rows.map(({ name }) => name))
})

/**
 * A list kept in a table of its own and edited as part of another record.
 */
interface SharedList {
  table: string
  /**
   * The column that tells the entries apart, and whose values `entries` holds.
   */
  column: string
  /** Creates a record with the first of these entries and opens its form, which `save` saves. */
  prepare: (shop: Shop) => Promise<{ entries: string[]; save: (now: string[]) => Promise<unknown> }>
}

/**
 * The ids come back in the order of the names, whichever row is stored first.
 */
const addThree = (shop: Shop, table: string, place: object = { location_id: shop.locationId }) =>
  Promise.all(['One', 'Two', 'Three'].map((name) => shop.add(table, { name, ...place })))

/**
 * In each entry `save` can be called repeatedly and starts from the same loaded list, like two
 * forms opened at the same moment.
 */
const LISTS: Record<string, SharedList> = {
  'the items of a tax': {
    table: 'pos_tax_items',
    column: 'item_id',
    async prepare(shop) {
      const entries = await addThree(shop, 'pos_items')
      // Just the first of the three is in the tax; the others are there to be added.
      const itemIds = entries.slice(0, 1)
      const levy = { name: 'Levy', rate: 5, applyToAll: false, collectionMethod: 'additive' } as const
      const { id } = await createTax({ ...levy, itemIds })
      // Hands over the loaded list beside the wanted one, so an addition can be told from an entry
      // that was there before.
      return { entries, save: (now) => updateTax(id, changesBetween({ itemIds }, { itemIds: now })) }
    },
  },
  'the options of a modifier group': {
    table: 'pos_modifier_options',
    column: 'name',
    async prepare() {
      const { id, options } = await createModifierGroup({ name: 'Milk', options: [{ name: 'Oat' }] })
      // The loaded option is passed on as the record it is; a new one has no id yet and goes in by
      // name.
      const toOption = (name: string) => options.find((option) => option.name === name) ?? { name }
      const save = (now: string[]) =>
        updateModifierGroup(id, { loaded: { options }, changed: { options: now.map(toOption) } })
      // Names and not ids, since Soy and Rice do not exist until they are saved.
      return { entries: ['Oat', 'Soy', 'Rice'], save }
    },
  },
  "an item's modifier groups": {
    table: 'pos_item_modifier_groups',
    column: 'group_id',
    async prepare(shop) {
      const itemId = await shop.add('pos_items', { name: 'Tea' })
      const entries = await addThree(shop, 'pos_modifier_groups')
      const loadedIds = entries.slice(0, 1)
      await setItemModifierGroups(itemId, loadedIds)
      // The loaded ids are the third argument; the first call above had none to give.
      return { entries, save: (now) => setItemModifierGroups(itemId, now, loadedIds) }
    },
  },
  'the recipes of a variation': {
    table: 'pos_variation_recipes',
    column: 'recipe_id',
    async prepare(shop) {
      const item_id = await shop.add('pos_items', { name: 'Tea' })
      const variationId = await shop.add('pos_variations', { item_id })
      // The recipes are added without a location, hence the empty place.
      const entries = await addThree(shop, 'pos_recipes', {})
      await shop.add('pos_variation_recipes', { variation_id: variationId, recipe_id: entries[0] })
      const toLinks = (ids: string[]) => ids.map((recipe_id) => ({ recipe_id, quantity_used: 1 }))
      const loaded = toLinks(entries.slice(0, 1))
      // Nothing of the item itself is changed: the edit is empty but for the links of this one
      // variation.
      const save = (now: string[]) =>
        updateItem(item_id, { ...NO_EDIT, recipes: [{ variationId, loaded, changed: toLinks(now) }] })
      return { entries, save }
    },
  },
}

/** Requests of two registers then meet on their way, whichever was sent first. */
function slowLine() {
  // Kept before the spy takes its place; otherwise the delayed call would end up in the spy again.
  const realFetch = globalThis.fetch
  // Holds each request back for 100 ms before passing it on unchanged.
  const spy = jest.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
    await pause(100)
    return realFetch(...request)
  })
  // The caller must run this when done, or later requests stay slow.
  return () => spy.mockRestore()
}

test.each(Object.entries(LISTS))('%s: what one adds and another replaces, both stand', async (_, list) => {
  const shop = await signInToShop()
  const { entries, save } = await list.prepare(shop)
  // The first is stored already. One person adds the second; the other puts the third in place of
  // the first.
  const [first, second, third] = entries as [string, string, string]
  const endSlowLine = slowLine()
  const saving = save([first, second])
  // Half of the delay: the second save starts while the requests of the first are still held back.
  await pause(50)
  await Promise.all([saving, save([third])])
  endSlowLine()
  const stored = (await shop.read(list.table))!.map((row) => row[list.column])
  // The first was removed by one person and merely kept by the other, so it goes. The order of the
  // rows does not matter.
  expect(stored.sort()).toEqual([second, third].sort())
})

test('two people who each leave one item in a tax do not end with a tax on nothing', async () => {
  const shop = await signInToShop()
  // Two items are in the tax as both people load it.
  const itemIds = (await addThree(shop, 'pos_items')).slice(0, 2)
  const levy = { name: 'Levy', rate: 5, applyToAll: false, collectionMethod: 'additive' } as const
  const { id } = await createTax({ ...levy, itemIds })
  const leave = (left: string[]) => updateTax(id, changesBetween({ itemIds }, { itemIds: left }))
  // Takes out the second item, which is fine as the first one remains.
  await leave(itemIds.slice(0, 1))
  // Still based on both items, this would take out the first, the last one left. It has to be
  // refused.
  await expect(leave(itemIds.slice(1))).rejects.toMatchObject({ code: 'PT409' })
  // The refused save has changed nothing: the first item is still taxed.
  expect(await shop.read('pos_tax_items')).toMatchObject([{ item_id: itemIds[0] }])
})

test('two prices of one option: the later one stands, and its author hears of the other', async () => {
  const shop = await signInToShop()
  const group = await createModifierGroup({
    name: 'Milk',
    options: [{ name: 'Oat', price: 400 }, { name: 'Soy' }],
  })
  await renderScreen(<ModifiersManagement />)
  await press('Edit Milk')
  // The first price field belongs to Oat, whose loaded price is 400.
  const [price] = await screen.findAllByLabelText('Option price')
  // Both changes come after the form was opened, so it still shows 400 and still lists Soy.
  await shop.client.from('pos_modifier_options').update({ price: 500 }).eq('name', 'Oat').throwOnError()
  await shop.client.from('pos_modifier_options').delete().eq('name', 'Soy').throwOnError()
  // Oat alone is edited. Soy is saved as loaded, which must not bring it back.
  await act(async () => fireEvent.changeText(price!, '450'))
  await press('Save changes')
  await screen.findByText(/Oat: Price was changed to 500 by somebody else meanwhile. It is now 450./)
  await screen.findByText(/Soy was removed by somebody else meanwhile./)
  // One row with the old id: Oat was updated in place and not replaced by a new option.
  expect(await shop.read('pos_modifier_options')).toMatchObject([{ id: group.options[0]!.id, price: 450 }])
})
