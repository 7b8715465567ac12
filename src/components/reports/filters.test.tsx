/*
 * Drives three filter dialogs by pressing what is on the screen, and checks what they hand over: a
 * selection, route params, or an hour and a minute. Days are taken from the current month, because
 * that is where RangeCalendar opens, and the low numbers used here exist in every month.
 */
import { screen } from '@testing-library/react-native'
import { format } from 'date-fns/format'
import { setDate } from 'date-fns/setDate'

import { toasts } from '@test/notices'
import { press, renderScreen } from '@test/render-screen'
import { toDayText } from '@/services/domain/reports/presets'

import { CustomizeReportModal } from './CustomizeReportModal'
import { DateTimeFilterModal } from './DateTimeFilterModal'
import { TimePickerModal } from './TimePickerModal'

const day = (date: number) => toDayText(setDate(new Date(), date))
/**
 * The format has to equal the accessibility label that RangeCalendar gives a day, or the press
 * finds nothing.
 */
const tapDay = (date: number) => press(format(setDate(new Date(), date), 'MMMM d, yyyy'))

describe('the filter editor', () => {
  async function openEditor() {
    const onApplyFilters = jest.fn()
    // A function, so that the same dialog can be rendered again with another visible while the
    // mock stays the same.
    const editor = (visible: boolean) => (
      <CustomizeReportModal
        visible={visible}
        onClose={jest.fn()}
        onApplyFilters={onApplyFilters}
        categoryOptions={[{ id: 'c1', label: 'Drinks' }]}
      />
    )
    const { rerender } = await renderScreen(editor(true))
    return { onApplyFilters, show: (visible: boolean) => rerender(editor(visible)) }
  }

  test('hands back days, times and focus, and not before they are chosen', async () => {
    const { onApplyFilters } = await openEditor()
    await press('Custom range', 'radio')
    // Must be refused, as a custom range has no days yet.
    await press('Apply')
    await tapDay(5)
    await tapDay(8)
    await press(/^Category/, 'radio')
    await press('Drinks', 'radio')
    await press(/^Department/, 'radio')
    screen.getByText('No options available yet.')
    // Refused again: the focus is now department, which has no options, even though a category is
    // still held.
    await press('Apply')
    expect(onApplyFilters).not.toHaveBeenCalled()

    // Drinks is not pressed a second time, which shows that the category kept its choice while
    // department was looked at.
    await press(/^Category/, 'radio')
    await press('All day', 'switch')
    await press(/^Start time/)
    // With only the start row open, 30 can only be a minute, as the hours end at 23. The start
    // goes from 08:00 to 08:30, and the end keeps the first draft's 20:00.
    await press('30', 'tab')
    await press('Apply')
    expect(onApplyFilters).toHaveBeenCalledWith({
      preset: 'custom',
      startDate: day(5),
      endDate: day(8),
      isAllDay: false,
      startTime: '08:30',
      endTime: '20:00',
      deviceFilter: 'all',
      salesScopeType: 'category',
      salesScopeId: 'c1',
      salesScopeLabel: 'Drinks',
      title: expect.stringMatching(/ 05 - \w+ 08, \d+ \(08:30 - 20:00\)$/),
    })
  })

  test('opens anew with today, all sales, all day', async () => {
    const { onApplyFilters, show } = await openEditor()
    await press('Last year', 'radio')
    await press('All day', 'switch')
    // Hiding and showing the dialog has to drop both changes made above.
    show(false)
    show(true)
    await press('Apply')
    // The strict form also fails on keys that are present but undefined, so the times and the
    // scope id must be absent altogether.
    expect(onApplyFilters.mock.calls[0][0]).toStrictEqual({
      preset: 'today',
      startDate: toDayText(new Date()),
      endDate: toDayText(new Date()),
      isAllDay: true,
      deviceFilter: 'all',
      salesScopeType: 'all',
      salesScopeLabel: 'All Sales',
      title: format(new Date(), 'MMM dd, yyyy'),
    })
  })
})

// The tap on 7 falls inside 5 to 9. Without a lock it would begin a new range at 7, so an end of 9
// shows that it was ignored.
test.each([
  { why: 'one day', taps: [5], isRange: 'false', last: 5 },
  { why: 'a range, which a tap inside leaves alone', taps: [5, 9, 7], isRange: 'true', last: 9 },
])('the date filter starts empty and hands over $why', async ({ taps, isRange, last }) => {
  // The route already carries a range, yet the first Done must still ask for a date: the dialog
  // does not start from these days.
  const { router } = await renderScreen(<DateTimeFilterModal />, {
    params: { startDate: day(1), endDate: day(2) },
  })
  await press('Done')
  expect(toasts()).toContain('Please select a date or date range.')
  for (const date of taps) await tapDay(date)
  await press('This Device Only', 'radio')
  await press('Done')
  const range = { isRange, startDate: day(5), endDate: day(last), isAllDay: 'true' }
  // Comparing the whole list of calls also shows that the refused Done did not navigate.
  expect(router.replace.mock.calls).toEqual([
    [
      {
        pathname: '/(auth)/(tabs)/reports',
        params: { filterApplied: 'true', ...range, deviceFilter: 'thisDevice' },
      },
    ],
  ])
})

test('the time picker answers on the 24-hour clock', async () => {
  const onSelectTime = jest.fn()
  await renderScreen(<TimePickerModal visible onClose={jest.fn()} onSelectTime={onSelectTime} />)
  // Pressed before any choice, this gives the starting time of 8:00, the first of the two answers
  // below.
  await press('OK')
  await press('PM', 'tab')
  await press('9', 'tab')
  await press('30', 'tab')
  await press('OK')
  // 9 in the afternoon is 9 + 12 = 21, so the second answer is 21 and 30.
  expect(onSelectTime.mock.calls).toEqual([
    [8, 0],
    [21, 30],
  ])
})
