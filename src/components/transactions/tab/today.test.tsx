import { act, render, screen } from '@testing-library/react-native'
import { Text } from 'react-native'

import { useToday } from '@/hooks/useNow'
import { aTransaction } from '@test/transactions'

import { toDaySections } from './day-sections'

afterEach(() => jest.useRealTimers())

test('on a register that stays on, the sales of "Today" are those of "Yesterday" from midnight on', () => {
  jest.useFakeTimers({ now: new Date(2026, 2, 16, 23, 59, 50) })
  const sales = [aTransaction({ created_at: new Date().toISOString() })]
  let drawn = 0
  function Heading() {
    drawn++
    const [heading] = toDaySections(sales, useToday())
    return <Text>{heading?.type === 'header' && heading.title}</Text>
  }
  render(<Heading />)
  screen.getByText('Today')
  act(() => jest.advanceTimersByTime(30_000))
  screen.getByText('Yesterday')
  act(() => jest.advanceTimersByTime(3_600_000))
  expect(drawn).toBeLessThan(4)
})
