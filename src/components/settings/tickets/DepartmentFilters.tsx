import { SettingSwitch } from '@/components/settings/panels/SettingSwitch'
import { Label } from '@/components/ui/Label'
import { LoadFailed, Waiting } from '@/components/ui/list/QueryView'
import { Section } from '@/components/ui/screen/Section'
import { useDepartments } from '@/hooks/queries/useDepartments'
import { useTicketDisplaySettingsStore } from '@/store/useTicketDisplaySettingsStore'

export function DepartmentFilters() {
  const { departmentFilterIds, toggleDepartmentFilter } = useTicketDisplaySettingsStore()
  const { data: departments, isError, error, refetch } = useDepartments()
  if (!departments) {
    return isError ? (
      <LoadFailed error={error} onRetry={refetch} />
    ) : (
      <Waiting text="Loading departments..." />
    )
  }

  // A filter outlives its department and its location, and goes on hiding items: it needs a switch to end it.
  const gone = departmentFilterIds.filter((id) => !departments.some((department) => department.id === id))
  const rows = [...departments, ...gone.map((id) => ({ id, name: 'Unavailable department' }))]
  if (rows.length === 0) return <Label tone="muted">No departments available yet.</Label>

  return (
    <Section rows>
      {rows.map(({ id, name }) => (
        <SettingSwitch
          key={id}
          title={name}
          value={departmentFilterIds.includes(id)}
          onChange={() => toggleDepartmentFilter(id)}
        />
      ))}
    </Section>
  )
}
