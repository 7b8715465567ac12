import { FlashList } from '@shopify/flash-list'
import { act, screen } from '@testing-library/react-native'
import { startTransition, Suspense, use, useState } from 'react'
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

test('rows whose drawing React gives up leave the list whole', async () => {
  const never = new Promise<null>(() => undefined)
  const Unfinished = () => use(never)
  const [few, many] = [['Bread'], ['Bread', 'Rice', 'Tea']].map((names) => names.map((name) => ({ name })))
  let show = (_rows: typeof few) => {}
  let type = (_text: string) => {}
  function Searched() {
    const [rows, setRows] = useState(few)
    const [text, setText] = useState('')
    show = setRows
    type = setText
    return (
      <Suspense>
        <QueryList
          rows={rows}
          keyOf={({ name }) => name}
          renderRow={({ name }) => <Text>{name + text}</Text>}
          empty={{ title: 'Nothing' }}
        />
        {rows === many && <Unfinished />}
      </Suspense>
    )
  }
  await renderScreen(<Searched />)
  await screen.findByText('Bread')
  await act(async () => startTransition(() => show(many)))
  await act(async () => type('!'))
  await screen.findByText('Bread!')
})
