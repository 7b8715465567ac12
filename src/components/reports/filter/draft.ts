import { buildRangeTitle, resolvePresetRange } from '@/services/domain/reports/presets'
import type { CustomReportSelection, ReportPreset, ReportScopeOption, SalesScopeType } from '@/types/report'

/** Days are "YYYY-MM-DD", which sort as texts. */
export interface PickedDays {
  start?: string
  end?: string
}

/** The first tap starts a range, the second ends it, the third starts anew. An earlier day moves the start. */
export const withTappedDay = ({ start, end }: PickedDays, day: string): PickedDays =>
  !start || end || day < start ? { start: day } : { start, end: day }

/** A start alone is a range of one day. */
export const rangeOf = ({ start, end }: PickedDays) =>
  start ? { startDate: start, endDate: end ?? start } : null

export interface TimeOfDay {
  hours: number
  minutes: number
}

export const twoDigits = (part: number): string => String(part).padStart(2, '0')

export const timeText = ({ hours, minutes }: TimeOfDay): string => `${twoDigits(hours)}:${twoDigits(minutes)}`

export type ScopeOptions = Record<SalesScopeType, readonly ReportScopeOption[]>

/** What the filter editor holds while it is open. */
export interface Draft {
  preset: ReportPreset | 'custom'
  days: PickedDays
  isAllDay: boolean
  start: TimeOfDay
  end: TimeOfDay
  scopeType: SalesScopeType
  /** Each type keeps its choice while another is looked at. */
  scopeIds: Partial<Record<SalesScopeType, string>>
}

export interface DraftProps {
  draft: Draft
  onChange: (change: Partial<Draft>) => void
}

export const FIRST_DRAFT: Draft = {
  preset: 'today',
  days: {},
  isAllDay: true,
  start: { hours: 8, minutes: 0 },
  end: { hours: 20, minutes: 0 },
  scopeType: 'all',
  scopeIds: {},
}

/** What the preview shows of a draft, and what Apply hands back, or why it cannot yet. */
export function readDraft(
  { preset, isAllDay, scopeType, ...draft }: Draft,
  options: ScopeOptions,
  today: number,
) {
  const range = preset === 'custom' ? rangeOf(draft.days) : resolvePresetRange(preset, new Date(today))
  const startTime = timeText(draft.start)
  const endTime = timeText(draft.end)
  const title = range && buildRangeTitle(range.startDate, range.endDate, isAllDay, startTime, endTime)
  const option = options[scopeType].find(({ id }) => id === draft.scopeIds[scopeType])
  const salesScopeLabel = scopeType === 'all' ? 'All Sales' : (option?.label ?? '')
  const isOneDay = range?.startDate === range?.endDate

  function findObjection() {
    if (!range) return 'Select a custom date range'
    if (scopeType !== 'all' && !option) return 'Choose one of the options under "Sales focus"'
    if (isAllDay || !isOneDay || startTime <= endTime) return null
    return 'The end time is before the start time. For a night, choose its two days as a custom range.'
  }
  const objection = findObjection()
  const selection: CustomReportSelection | null =
    range && title && !objection
      ? {
          preset,
          ...range,
          isAllDay,
          ...(!isAllDay && { startTime, endTime }),
          deviceFilter: 'all',
          salesScopeType: scopeType,
          ...(option && { salesScopeId: option.id }),
          salesScopeLabel,
          title,
        }
      : null
  return {
    title,
    sales: salesScopeLabel,
    time: isAllDay ? 'All day' : `${startTime} - ${endTime}`,
    selection,
    objection,
  }
}
