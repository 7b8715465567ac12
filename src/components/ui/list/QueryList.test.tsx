import { FlashList } from '@shopify/flash-list'
import { screen } from '@testing-library/react-native'
import { Text } from 'react-native'

import { renderScreen } from '@test/render-screen'

import { QueryList } from './QueryList'

const listOf = (...names: string[]) => (
  <QueryList
    rows={names.map((name) => ({ name }))}
    keyOf={({ name }) => name}
    renderRow={({ name }) => <Text>{name}</Text>}
    empty={{ title: 'Nothing' }}
  />
)

test('a row may tell its size after a search has taken it out of the list', async () => {
  const { rerender } = await renderScreen(listOf('Bread', 'Rice', 'Tea'))
  let cell = await screen.findByText('Tea')
  while (!cell.props.onLayout) cell = cell.parent!
  const { onLayout } = cell.props
  await rerender(listOf('Bread'))
  expect(() => onLayout({ nativeEvent: { layout: { width: 390, height: 60 } } })).not.toThrow()
})

test('a place beyond the last row is drawn empty', async () => {
  await renderScreen(listOf('Bread'))
  await screen.findByText('Bread')
  expect(screen.UNSAFE_getByType(FlashList).props.renderItem({ item: undefined, index: 1 })).toBeNull()
})
