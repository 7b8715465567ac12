import { act, fireEvent, screen, waitFor } from '@testing-library/react-native'

import { holdAnswers } from '@test/late-answers'
import { answerAlert } from '@test/notices'
import { goOffline, goOnline, readOutbox } from '@test/owner-session'
import { fill, press, renderScreen } from '@test/render-screen'
import { signInToShop, workAs } from '@test/shop'
import { appEvents } from '@/services/platform/events'
import { useAppStore } from '@/store/useAppStore'
import type { Unit } from '@/types/catalog'

import { SelectUnit } from './SelectUnit'
import { AddUnitScreen, CreateUnitScreen, CustomUnitScreen } from './UnitRoutes'
import { UnitSelectionModal } from './UnitSelectionModal'
import { UnitsTab } from './UnitsTab'

async function shopWithSacks() {
  const shop = await signInToShop()
  const sack = { name: 'Sack', abbreviation: 'sk', category: 'Custom', precision: 1 }
  const sackId = await shop.add('pos_units', { ...sack, location_id: shop.locationId })
  await shop.loadCatalog()
  return { ...shop, sackId }
}

async function openPicker(units: Unit[] = []) {
  const picker = { onSelectUnit: jest.fn(), onClose: jest.fn() }
  await renderScreen(<UnitSelectionModal visible units={units} {...picker} />)
  await press('Create unit')
  return picker
}

let announced: Unit[] = []
appEvents.on('UNIT_SELECTED_EVENT', (unit) => void announced.push(unit))

beforeEach(async () => {
  announced = []
  useAppStore.getState().setSearchQuery('')
  await goOnline()
})

describe('the picker', () => {
  test('stores a standard unit, once for a double tap, before it hands it back', async () => {
    const shop = await signInToShop()
    const { onSelectUnit, onClose } = await openPicker()
    const pound = await screen.findByRole('button', { name: 'Pound (lb)' })
    await act(async () => [1, 2].forEach(() => fireEvent.press(pound)))
    await waitFor(() => expect(onClose).toHaveBeenCalled())
    const [[{ id }]] = onSelectUnit.mock.calls
    expect(await shop.read('pos_units', { name: 'Pound' })).toMatchObject([
      { id, precision: 3, is_system: false, user_id: shop.userId },
    ])
  })

  test('a unit that is stored after the picker was closed takes the place of no other', async () => {
    await signInToShop()
    const picker = { units: [], onSelectUnit: jest.fn(), onClose: jest.fn() }
    const { rerender } = await renderScreen(<UnitSelectionModal visible {...picker} />)
    await press('Create unit')
    const { whenAsked, release } = holdAnswers('pos_units')
    await press('Pound (lb)')
    await act(whenAsked)
    rerender(<UnitSelectionModal visible={false} {...picker} />)
    release()
    await screen.findByText('Unit created successfully')
    expect(picker.onSelectUnit).not.toHaveBeenCalled()
  })

  test('refuses a name in use, and then stores another from a fresh form', async () => {
    const shop = await shopWithSacks()
    const { onSelectUnit } = await openPicker((await shop.read('pos_units')) as Unit[])
    await press('Custom unit')
    await fill(/^Unit \(e/, ' sack ')
    await press('Save')
    await screen.findByText('Enter a name and an abbreviation.')
    await fill(/^Abbreviation/, 'x')
    await press('Save')
    await screen.findByText('Unit Sack already exists.')
    await press('Confirm')

    await press('Create unit')
    await press('Custom unit')
    expect(screen.getByLabelText(/^Abbreviation/).props.value).toBe('')
    await fill(/^Unit \(e/, ' Crate ')
    await fill(/^Abbreviation/, 'cr ')
    await press('1', 'radio')
    await press('Save')
    await waitFor(() => expect(onSelectUnit).toHaveBeenCalledTimes(1))
    expect(await shop.read('pos_units', { id: onSelectUnit.mock.calls[0][0].id })).toMatchObject([
      { name: 'Crate', abbreviation: 'cr', precision: 0, category: 'Custom' },
    ])
  })
})

describe('the tab', () => {
  test('finds a unit by its abbreviation and changes its precision', async () => {
    const shop = await shopWithSacks()
    await renderScreen(<UnitsTab />)
    await fill('Search units', 'nothing')
    await screen.findByText('No Units Found')
    await fill('Search units', ' SK ')
    await press('Sack (sk), .0')
    await press('.00000', 'radio')
    await press('Save')
    await screen.findByRole('button', { name: 'Sack (sk), .00000' })
    expect(await shop.read('pos_units', { id: shop.sackId })).toMatchObject([{ precision: 5 }])
  })

  test('lists a unit that was added offline, which waits in the outbox', async () => {
    await shopWithSacks()
    await renderScreen(<UnitsTab />)
    await act(async () => goOffline())
    await press('Add Unit')
    await press('Create unit')
    await press('Pound (lb)')
    await screen.findByRole('button', { name: 'Pound (lb), .000' })
    expect(await readOutbox()).toMatchObject([{ table_name: 'pos_units' }])
  })
})

describe('the routes', () => {
  test.each([
    { fromScreen: 'edit-variation', names: ['Sack'] },
    { fromScreen: 'elsewhere', names: [] },
  ])('a choice for $fromScreen announces $names and goes back once', async ({ fromScreen, names }) => {
    const { sackId } = await shopWithSacks()
    const { router } = await renderScreen(<SelectUnit />, { params: { fromScreen, currentUnitId: sackId } })
    expect(await screen.findByRole('radio', { name: /^Sack/ })).toBeChecked()
    await press(/^Sack/, 'radio')
    await press(/^Sack/, 'radio')
    expect(announced.map(({ name }) => name)).toEqual(names)
    expect(router.back).toHaveBeenCalledTimes(1)
  })

  test.each([
    { Route: CreateUnitScreen, name: 'Pound' },
    { Route: AddUnitScreen, name: 'Sack' },
  ])('a sheet opened by address announces the stored $name', async ({ Route, name }) => {
    const shop = await shopWithSacks()
    const { router } = await renderScreen(<Route />)
    await press(new RegExp(`^${name}`))
    await waitFor(() => expect(router.back).toHaveBeenCalledTimes(1))
    expect(await shop.read('pos_units', { name })).toMatchObject([{ id: announced[0]!.id }])
  })

  test('the tab tells an operator who may only read so', async () => {
    await signInToShop()
    await workAs({ inventory: { read: true } })
    await renderScreen(<UnitsTab />)
    expect(await screen.findByText('View Only')).toBeTruthy()
  })

  test('an operator who may only read stores no unit by address', async () => {
    const shop = await signInToShop()
    await workAs({ inventory: { read: true } })
    await renderScreen(<CustomUnitScreen />)
    await fill(/^Unit name/, 'Crate')
    await fill(/^Abbreviation/, 'cr')
    await press('Save')
    expect(await answerAlert()).toMatchObject({ title: 'Access Restricted' })
    expect(await shop.read('pos_units', { name: 'Crate' })).toEqual([])
  })
})
