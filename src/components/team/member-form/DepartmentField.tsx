/*
 * Offers the department of a member, for a profile whose business type is "restaurant" in whatever
 * case, and renders nothing for others or before the profile is there.
 */
import type { Control } from 'react-hook-form'

import { SelectField } from '@/components/ui/form/SelectField'
import { usePreloadedDepartments } from '@/hooks/queries/usePreloadedCatalog'
import { useProfile } from '@/hooks/useProfile'

import type { MemberFormValues } from './values'

interface DepartmentFieldProps {
  control: Control<MemberFormValues>
}

/** Only a restaurant has departments. */
export function DepartmentField({ control }: DepartmentFieldProps) {
  const isRestaurant = useProfile().profile?.business_type?.toLowerCase() === 'restaurant'
  // The query sits in a component of its own, so it runs only for a restaurant; a hook cannot be
  // called behind a condition.
  return isRestaurant ? <Departments control={control} /> : null
}

function Departments({ control }: DepartmentFieldProps) {
  const departments = usePreloadedDepartments({ includeInactive: false }).data
  const choices = departments.map(({ id, name }) => ({ value: id, label: name }))
  // The empty value is the form's way to say that there is no department.
  return (
    <SelectField
      control={control}
      name="department_id"
      label="Department"
      placeholder="None"
      choices={[{ value: '', label: 'None' }, ...choices]}
    />
  )
}
