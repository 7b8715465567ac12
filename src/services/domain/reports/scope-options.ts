import type { NamesById, ReportRows, ReportScopeOption } from '@/types/report'
import { fullName } from '@/utils/names'

const byLabel = (options: ReportScopeOption[]) => options.sort((a, b) => a.label.localeCompare(b.label))

const optionsOf = (names: NamesById = new Map(), elsewhere?: ReadonlySet<string>) =>
  byLabel([...names].flatMap(([id, label]) => (elsewhere?.has(id) ? [] : { id, label })))

/** What a report can be focused on. */
export function listScopeOptions(rows: ReportRows | null, locationId: string | null) {
  const members = (rows?.teamMembers ?? [])
    .filter((member) => !locationId || !member.location_id || member.location_id === locationId)
    .map(({ id, preferred_name, last_name }) => ({
      id,
      label: fullName(preferred_name, last_name) || 'Unnamed Team Member',
    }))
  return {
    teamMemberOptions: byLabel(members),
    categoryOptions: optionsOf(rows?.categoryNames, rows?.elsewhere),
    departmentOptions: optionsOf(rows?.departmentNames, rows?.elsewhere),
  }
}
