import type { ReactNode } from 'react'
import { useForm, useWatch } from 'react-hook-form'

import { FormField } from '@/components/ui/form/FormField'
import { FormSheet } from '@/components/ui/form/FormSheet'
import { UNSAVED_CHANGES } from '@/components/ui/form/useFormFlow'
import { Section } from '@/components/ui/screen/Section'
import { TilePreview } from '@/components/ui/Tile'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { showAlert } from '@/services/platform/device/alert'
import { useAuthStore } from '@/store/useAuthStore'
import { useCanCreateInventory } from '@/store/useTeamStore'
import type { Category } from '@/types/catalog'

import { ViewOnlyBadge } from '../ViewOnlyBadge'
import type { CategoryValues } from './category-form'
import { DepartmentField, ParentField, useListFailureAlert } from './fields'

interface CategoryFormProps {
  /** The category that is edited; none makes a new one. */
  stored?: Category
  initial: CategoryValues
  /** The initial parent's name, in case the list of categories lacks it. */
  parentName?: string
  /** The form of the categories tab: it has a department, and asks before a new category is dropped. */
  isFull?: boolean
  /** Shown under the name. */
  error?: string
  onNameChange?: () => void
  /** False keeps the form open. */
  onSave: (values: CategoryValues) => Promise<unknown>
  onClose: () => void
  /** Below the fields. */
  children?: ReactNode
}

/** Every form of a category, as a layer or as a route. Mounted only while it is open. */
export function CategoryForm(props: CategoryFormProps) {
  const {
    stored,
    initial,
    parentName,
    isFull = false,
    error,
    onNameChange,
    onSave,
    onClose,
    children,
  } = props
  const form = useForm({ defaultValues: initial })
  const { control } = form
  const [name, parentId, departmentId] = useWatch({ control, name: ['name', 'parent_id', 'department_id'] })
  const isSignedIn = useAuthStore(({ user }) => Boolean(user?.id))
  const canCreate = useCanCreateInventory()
  const may = usePermissionGuard('inventory')
  const verb = stored ? 'update' : 'create'
  const isFullCreation = isFull && !stored
  useListFailureAlert({ ofCategories: isFull, ofDepartments: isFullCreation })

  function save(values: CategoryValues) {
    if (isSignedIn) return may(verb) && onSave({ ...values, name: values.name.trim() })
    showAlert('Error', `You must be logged in to ${verb} a category`)
    return false
  }

  return (
    <FormSheet
      form={form}
      title={stored ? 'Edit category' : 'Create category'}
      actions={(stored || !canCreate) && <ViewOnlyBadge />}
      cannotSave={!name.trim() && 'Enter a category name'}
      hasChanges={isFullCreation && Boolean(name.trim() || parentId || departmentId)}
      discard={UNSAVED_CHANGES}
      onSave={save}
      onClose={onClose}
    >
      <TilePreview
        icon="layers-outline"
        name={name || stored?.name || 'Category'}
        color={stored?.tile_color}
      />
      <Section title="Details">
        <FormField
          control={control}
          name="name"
          label="Category name"
          required
          error={error}
          onChangeText={onNameChange}
        />
        <ParentField
          control={control}
          categoryId={stored?.id}
          fallbackName={parentId === initial.parent_id ? parentName : undefined}
          pickerTitle={stored && isFull ? 'Select parent category' : undefined}
          describe={(parent) => (isFullCreation ? `a subcategory of ${parent}` : `nested under "${parent}"`)}
        />
        {isFull && <DepartmentField control={control} />}
      </Section>
      {children}
    </FormSheet>
  )
}
