import { useState } from 'react'

import { PressField } from '@/components/ui/form/Field'
import { PickerSheet } from '@/components/ui/list/PickerSheet'
import { Notice } from '@/components/ui/Notice'
import { Section } from '@/components/ui/screen/Section'
import { usePreloadedDepartments } from '@/hooks/queries/usePreloadedCatalog'

import type { ItemEditor } from '../useItemEditor'
import { CategoryField } from './CategoryField'
import { DescriptionField, NameField } from './text-fields'

export function DetailsSection({ editor }: { editor: ItemEditor }) {
  const { values, isCreating, isRoute, isRestaurant } = editor
  return (
    <Section title="Details">
      {isCreating && !isRoute && !values.name && !values.barcode && (
        <Notice text="Tip: Use external scanner or camera to automatically fill product details" />
      )}
      <NameField editor={editor} />
      <DescriptionField editor={editor} />
      <CategoryField editor={editor} />
      {isRestaurant && !isRoute && <DepartmentField editor={editor} />}
    </Section>
  )
}

function DepartmentField({ editor: { form, values } }: { editor: ItemEditor }) {
  const departments = usePreloadedDepartments().data
  const [isPicking, setPicking] = useState(false)
  return (
    <>
      <PressField
        label="Department"
        text={departments.find(({ id }) => id === values.departmentId)?.name}
        placeholder="Select a department (optional)"
        onPress={() => setPicking(true)}
      />
      {isPicking && (
        <PickerSheet<string | null>
          title="Department"
          choices={[
            { value: null, label: 'None' },
            ...departments.map(({ id, name }) => ({ value: id, label: name })),
          ]}
          value={values.departmentId}
          onPick={(id) => form.setValue('departmentId', id)}
          onClose={() => setPicking(false)}
        />
      )}
    </>
  )
}
