import { someReportRows } from '@test/reports'

import {
  businessDaysOf,
  calculatePreviousPeriodDates,
  filterFromHandOver,
  filterFromPreset,
  filterFromSelection,
  hoursNoteOf,
  withCurrentDays,
} from './filter'
import { resolvePresetRange } from './presets'
import { listScopeOptions } from './scope-options'

const at = (time: string) => new Date(time)

test.each([
  ['yesterday', '2024-03-01', '2024-02-29', '2024-02-29'],
  ['7d', '2024-03-03', '2024-02-26', '2024-03-03'],
  ['last-month', '2025-03-31', '2025-02-01', '2025-02-28'],
  ['3m', '2025-05-31', '2025-03-01', '2025-05-31'],
  ['this-year', '2025-05-31', '2025-01-01', '2025-05-31'],
  ['last-year', '2025-05-31', '2024-01-01', '2024-12-31'],
])('%s on %s is %s to %s', (preset, today, startDate, endDate) =>
  expect(resolvePresetRange(preset, at(`${today}T09:00`))).toEqual({ startDate, endDate }),
)

const oneDay = { startDate: '2025-12-10', endDate: '2025-12-10' }

test.each([
  { why: 'a start after the end', ...oneDay, isAllDay: 'false', startTime: '18:00', endTime: '09:00' },
  { why: 'a time that is none', ...oneDay, isAllDay: 'false', startTime: 'noon', endTime: '19:00' },
  { why: 'a day that does not exist', ...oneDay, startDate: '2025-02-30' },
  { why: 'a day with a time', ...oneDay, startDate: '2025-12-09T10:00' },
  { why: 'no end', startDate: '2025-12-10' },
])('no filter comes of $why', (params) => expect(filterFromHandOver(params)).toBeNull())

test.each([
  [
    { ...oneDay, deviceFilter: 'THISDEVICE' },
    { value: 'Dec 10, 2025', isAllDay: true, deviceFilter: 'all' },
  ],
  [
    { startDate: '2025-12-20', endDate: '2026-01-05' },
    { value: 'Dec 20 - Jan 05, 2026', startDate: at('2025-12-20T00:00') },
  ],
  [
    { ...oneDay, isAllDay: 'false', startTime: '09:00' },
    { value: 'Dec 10, 2025', endDate: at('2025-12-10T23:59:59.999') },
  ],
  [
    { ...oneDay, isAllDay: 'false', startTime: '09:00', endTime: '17:30', deviceFilter: 'thisDevice' },
    {
      value: 'Dec 10, 2025 (09:00 - 17:30)',
      startDate: at('2025-12-10T09:00'),
      endDate: at('2025-12-10T17:30:59'),
      deviceFilter: 'thisDevice',
    },
  ],
])('a range handed over as %j', (params, expected) => {
  expect(filterFromHandOver(params)).toMatchObject(expected)
})

test('a selection of whole days drops its times and keeps its focus', () => {
  const choices = {
    isAllDay: true,
    deviceFilter: 'all',
    salesScopeType: 'category',
    salesScopeId: 'food',
  } as const
  expect(filterFromSelection({ ...oneDay, ...choices, startTime: '09:00', endTime: '17:00' })).toEqual({
    ...choices,
    value: 'Custom Range',
    startDate: at('2025-12-10T00:00'),
    endDate: at('2025-12-10T23:59:59.999'),
  })
})

test.each([
  { days: 'whole days', isAllDay: true, endDate: '2025-12-12', note: null },
  { days: 'the hours of one day', isAllDay: false, endDate: '2025-12-10', note: null },
  {
    days: 'hours of several days',
    isAllDay: false,
    endDate: '2025-12-12',
    note: 'All sales from Dec 10, 18:00 to Dec 12, 23:00 count, at any hour of the days between.',
  },
])('$days: which hours count', ({ isAllDay, endDate, note }) => {
  const times = { startTime: '18:00', endTime: '23:00' }
  const choices = { isAllDay, deviceFilter: 'all', salesScopeType: 'all' } as const
  const filter = filterFromSelection({ ...oneDay, ...choices, ...times, endDate })
  expect(hoursNoteOf(filter!)).toBe(note)
})

test('overnight a preset moves on, and chosen days stay', () => {
  const morning = at('2025-12-11T08:00')
  expect(withCurrentDays(filterFromPreset('today', at('2025-12-10T22:00')), morning)).toEqual(
    filterFromPreset('today', morning),
  )
  expect(withCurrentDays(filterFromHandOver(oneDay)!, morning)).toEqual(filterFromHandOver(oneDay))
})

test("the comparison window is seven business days in the location's zone; UTC stands for the device's", () => {
  const days = businessDaysOf({ report_day_cutoff: '04:00', report_timezone: 'Africa/Nairobi' })
  expect(calculatePreviousPeriodDates(days, at('2025-12-17T12:00Z'))).toEqual({
    rawStart: at('2025-12-04T01:00Z'),
    rawEnd: at('2025-12-11T00:59:59.999Z'),
  })
  jest
    .spyOn(Intl.DateTimeFormat.prototype, 'resolvedOptions')
    .mockReturnValueOnce({ timeZone: 'Asia/Tokyo' } as never)
  expect(businessDaysOf({ report_timezone: 'UTC' })).toEqual({ cutoff: '00:00', timezone: 'Asia/Tokyo' })
})

test('a report can be focused on the members who work here, and on every category', () => {
  const member = (id: string, preferred_name: string, location_id: string | null) => ({
    id,
    preferred_name,
    location_id,
    last_name: null,
    user_id: null,
    business_owner_id: 'owner',
  })
  const teamMembers = [member('1', 'Zoe', 'here'), member('2', '', null), member('3', 'Al', 'there')]
  const options = listScopeOptions(someReportRows({ teamMembers }), 'here')
  expect(options.teamMemberOptions.map(({ label }) => label)).toEqual(['Unnamed Team Member', 'Zoe'])
  expect(options.categoryOptions.map(({ label }) => label)).toEqual(['Drinks', 'Food'])
})
