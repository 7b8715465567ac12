/*
 * Supplies the parent and department fields of the category form, plus an alert for lists that
 * failed to load. Both fields write an id or null into the form's state and take their labels from
 * preloaded lists. The parent is picked in a separate modal, the department in a select field.
 */
import { useEffect, useState } from 'react'
import { type Control, useController } from 'react-hook-form'

import { PressField } from '@/components/ui/form/Field'
import { SelectField } from '@/components/ui/form/SelectField'
import { usePreloadedCategories, usePreloadedDepartments } from '@/hooks/queries/usePreloadedCatalog'
import { showAlert } from '@/services/platform/device/alert'

import { ParentCategorySelectionModal } from '../ParentCategorySelectionModal'
import { useCategoryName } from '../shared/useCategoryName'
import type { CategoryValues } from './category-form'

// A parent or a department that is missing in its list stays in the form, and is never shown as "None".

interface ParentFieldProps {
  control: Control<CategoryValues>
  /**
   * Absent for a category that isn't stored yet. The picker then gets the id `new`, and
   * subcategories aren't excluded from it.
   */
  categoryId?: string
  fallbackName?: string
  pickerTitle?: string
  /** Ends the sentence "This category will be …". */
  describe: (parentName: string) => string
}

export function ParentField({ control, categoryId, fallbackName, pickerTitle, describe }: ParentFieldProps) {
  // Registers `parent_id` by hand, since the field is a button with a picker and not a text input.
  const { value, onChange } = useController({ control, name: 'parent_id' }).field
  const { isLoading } = usePreloadedCategories()
  // The list's name comes first, so the fallback matters while the list is loading or lacks the
  // parent.
  const name = useCategoryName(value) ?? fallbackName
  const [isPicking, setPicking] = useState(false)
  // Null gives "a top-level category". An id without a known name gives undefined, so the hint is
  // left out and the field shows its placeholder instead of a wrong place.
  const place = value ? name && describe(name) : 'a top-level category'
  return (
    <>
      <PressField
        label="Parent category"
        icon="chevron-forward"
        text={value ? name : 'None'}
        placeholder={isLoading ? 'Loading...' : 'Unchanged'}
        hint={place && `This category will be ${place}.`}
        onPress={() => setPicking(true)}
      />
      <ParentCategorySelectionModal
        visible={isPicking}
        title={pickerTitle}
        currentCategoryId={categoryId ?? 'new'}
        selectedParentId={value}
        excludeSubcategories={Boolean(categoryId)}
        onSelect={(parent) => onChange(parent?.id ?? null)}
        onClose={() => setPicking(false)}
      />
    </>
  )
}

/**
 * "None" is a real choice with the value null, put before the loaded departments so that a
 * department can be removed again.
 */
export function DepartmentField({ control }: { control: Control<CategoryValues> }) {
  const { data, isLoading } = usePreloadedDepartments()
  return (
    <SelectField<CategoryValues, string | null>
      control={control}
      name="department_id"
      label="Department"
      placeholder={isLoading ? 'Loading...' : 'Unchanged'}
      choices={[{ value: null, label: 'None' }, ...data.map(({ id, name }) => ({ value: id, label: name }))]}
    />
  )
}

/** Tells when one of the named lists is empty because it could not be read. */
export function useListFailureAlert(named: { ofCategories: boolean; ofDepartments: boolean }) {
  const categories = usePreloadedCategories()
  const departments = usePreloadedDepartments()
  // A list that failed to refresh but still has rows remains usable and raises no alert. A list
  // that wasn't named counts as false and is skipped.
  const hasFailed = [named.ofCategories && categories, named.ofDepartments && departments].some(
    (list) => list && list.isError && list.data.length === 0,
  )
  // Depends on the boolean alone, so the alert appears when it turns true and not at each render.
  // Two failed lists still give one alert.
  useEffect(() => {
    if (hasFailed) showAlert('Error', 'Unable to load categories. Please try again later.')
  }, [hasFailed])
}
