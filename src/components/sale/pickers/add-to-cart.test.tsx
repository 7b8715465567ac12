import { QueryClientProvider } from '@tanstack/react-query'
import { fireEvent, render, screen } from '@testing-library/react-native'
import type { ReactNode } from 'react'
import { Alert } from 'react-native'

import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { CartLineModifier } from '@/types/cart'

import { anItem, aVariation } from '@test/catalog'
import { aGroup, anOption } from '@test/modifiers'
import { EditCartModifiersModal } from './EditCartModifiersModal'
import { ItemCustomizationModal } from './ItemCustomizationModal'
import { VariationSelectionModal } from './VariationSelectionModal'

const onClose = jest.fn()
const onAddToCart = jest.fn()
const onSave = jest.fn()
const alert = jest.spyOn(Alert, 'alert').mockImplementation()

const [small, large, none] = [
  aVariation({ name: 'Small', price: 5, stock_quantity: 3 }),
  aVariation({ name: 'Large', price: 8, stock_quantity: 2 }),
  aVariation({ name: 'Jug', price: 20, stock_quantity: 0 }),
]
const item = anItem({ name: 'iced tea', variations: [small, large, none] })
const milk = aGroup('Milk', [anOption('Oat', { price: 1 }), anOption('Soy')], {
  max_selection: 1,
  is_required: true,
})
const extras = aGroup('Extras', [anOption('Mint'), anOption('Lemon', { price: 0.5 }), anOption('Ice')], {
  max_selection: 2,
})

const around = {
  wrapper: ({ children }: { children: ReactNode }) => (
    <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>
  ),
}
const press = (name: string | RegExp) => fireEvent.press(screen.getByLabelText(name))
const type = (text: string) => fireEvent.changeText(screen.getByLabelText('Quantity'), text)
const quantity = () => screen.getByLabelText('Quantity').props.value
const alerts = () => alert.mock.calls.map(([title, message]) => `${title}: ${message}`)

beforeEach(() => {
  jest.clearAllMocks()
  queryClient.setQueryData(queryKeys.modifiers.forItem(item.id), [milk, extras])
})
afterAll(() => queryClient.clear())

describe('an item with modifiers', () => {
  const sheet = <ItemCustomizationModal visible item={item} onClose={onClose} onAddToCart={onAddToCart} />

  test('asks what is missing, then hands over one line and closes only when the cart takes it', () => {
    render(sheet, around)
    expect(screen.getByText('Iced tea')).toBeVisible()
    expect(screen.getByRole('button', { name: 'Choose Milk' })).toBeDisabled()
    press(/^Oat/)
    press(/^Lemon/)
    type('3')
    onAddToCart.mockReturnValueOnce(false).mockReturnValueOnce(true)
    const add = screen.getByRole('button', { name: 'Add $19.50' })
    fireEvent.press(add)
    expect(onClose).not.toHaveBeenCalled()
    fireEvent.press(add)
    expect(onClose).toHaveBeenCalledTimes(1)
    const options = ['Oat', 'Lemon'].map((name) => expect.objectContaining({ name }))
    expect(onAddToCart).toHaveBeenLastCalledWith(item, small, 3, options)
  })

  test('refuses what is sold out or too much, and cuts the quantity without a word', () => {
    render(sheet, around)
    press(/^Jug/)
    for (const name of ['Mint', /^Lemon/, 'Ice']) press(name)
    expect(alerts()).toEqual([
      'Out of stock: Jug is out of stock.',
      'Limit reached: You can pick up to 2 for Extras.',
    ])
    type('9')
    expect(quantity()).toBe('3')
    press(/^Large/)
    expect(quantity()).toBe('2')
    type('')
    // The field stays empty: if a 1 came back, typing 5 would make 15.
    expect(quantity()).toBe('')
    fireEvent(screen.getByLabelText('Quantity'), 'blur')
    expect(quantity()).toBe('1')
    expect(alerts()).toHaveLength(2)
  })

  test('starts afresh at each opening', () => {
    render(sheet, around)
    press(/^Large/)
    press(/^Oat/)
    const hidden = (
      <ItemCustomizationModal visible={false} item={item} onClose={onClose} onAddToCart={onAddToCart} />
    )
    screen.rerender(hidden)
    screen.rerender(sheet)
    expect(screen.getByRole('radio', { name: /^Small/ })).toBeChecked()
    expect(screen.getByRole('radio', { name: /^Oat/ })).not.toBeChecked()
  })
})

test.each([
  ['0', '05', '5', 5],
  ['2.', '2.9', '2', 2],
  ['1,5', '1,500', '1500', 1500],
])('"%s" stays in the field until "%s" is typed', (begun, typed, left, taken) => {
  const cola = aVariation({ track_stock: false })
  const bottles = anItem({ variations: [cola] })
  render(
    <VariationSelectionModal visible item={bottles} onClose={onClose} onAddToCart={onAddToCart} />,
    around,
  )
  type(begun)
  expect(quantity()).toBe(begun)
  type(typed)
  expect(quantity()).toBe(typed)
  fireEvent(screen.getByLabelText('Quantity'), 'blur')
  expect(quantity()).toBe(left)
  press(/^Add /)
  expect(onAddToCart).toHaveBeenCalledWith(bottles, cola, taken)
})

test('the variation picker says how many there are', () => {
  onAddToCart.mockReturnValue(true)
  render(<VariationSelectionModal visible item={item} onClose={onClose} onAddToCart={onAddToCart} />, around)
  type('10')
  expect(quantity()).toBe('3')
  press('Increase quantity')
  type('-2')
  expect(quantity()).toBe('3')
  expect(alerts()).toEqual(Array(2).fill('Insufficient stock: Only 3 units available.'))
  press(/^Large/)
  fireEvent.press(screen.getByRole('button', { name: 'Add $16.00' }))
  expect(onAddToCart).toHaveBeenCalledWith(item, large, 2)
  expect(onClose).toHaveBeenCalledTimes(1)
})

test('a line keeps its options when there are none to choose from', () => {
  queryClient.setQueryData(queryKeys.modifiers.forItem(item.id), [])
  const line = {
    itemId: item.id,
    itemName: item.name,
    initialModifiers: [{ option_id: 'Oat' } as CartLineModifier],
  }
  render(<EditCartModifiersModal visible {...line} onSave={onSave} onClose={onClose} />, around)
  fireEvent.press(screen.getByRole('button', { name: 'Save changes' }))
  expect(onClose).toHaveBeenCalledTimes(1)
  expect(onSave).not.toHaveBeenCalled()
})

test('the options of a line start as they are, and an opener that draws again changes nothing', () => {
  const oat: CartLineModifier = {
    option_id: 'Oat',
    group_id: 'Milk',
    group_name: 'Milk',
    type: 'addon',
    name: 'Oat',
    price: 1,
    quantity: 1,
  }
  const editor = () => (
    <EditCartModifiersModal
      visible
      itemId={item.id}
      itemName="iced tea"
      initialModifiers={[{ ...oat }]}
      onSave={onSave}
      onClose={onClose}
    />
  )
  render(editor(), around)
  expect(screen.getAllByText('+$1.00')).toHaveLength(2) // the option's price and their total
  press(/^Oat/)
  expect(screen.getByRole('button', { name: 'Choose Milk' })).toBeDisabled()
  press('Soy')
  screen.rerender(editor())
  fireEvent.press(screen.getByRole('button', { name: 'Save changes' }))
  expect(onSave).toHaveBeenCalledWith([expect.objectContaining({ name: 'Soy' })])
  expect(onClose).toHaveBeenCalledTimes(1)
})
