import { useEffect, useEffectEvent, useRef, useState } from 'react'

import { AddCategoryModal } from '@/components/categories/AddCategoryModal'
import { confirm } from '@/components/ui/confirm'
import { useBinding } from '@/components/ui/form/binding'
import { PressField } from '@/components/ui/form/Field'
import { PickerSheet } from '@/components/ui/list/PickerSheet'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { showAlert } from '@/services/platform/device/alert'
import type { Category } from '@/types/catalog'

import type { ItemEditor } from '../useItemEditor'

export function CategoryField({ editor }: { editor: ItemEditor }) {
  const { form, values, categories, isCreating, isRoute, change } = editor
  const [sheet, setSheet] = useState<'picker' | 'creation' | null>(null)
  useMissingCategoriesNotice(editor, () => setSheet('creation'))
  // For a refused save: the field has no cursor, so its list opens.
  const { ref: takeFocus } = useBinding({ control: form.control, name: 'categoryId' })
  useEffect(() => takeFocus({ focus: () => setSheet('picker') }), [takeFocus])

  function take(category: Category) {
    categories.add(category)
    change({ categoryId: category.id })
    setSheet(null)
  }

  return (
    <>
      <PressField
        label="Categories"
        text={categories.options.find(({ id }) => id === values.categoryId)?.name}
        placeholder={isCreating && !isRoute ? 'Select a category' : 'None'}
        onPress={() => setSheet('picker')}
      />
      {sheet === 'picker' && (
        <PickerSheet
          title="Categories"
          query={categories.query}
          choices={categories.options.map(({ id, name }) => ({ value: id, label: name }))}
          value={values.categoryId}
          header={
            <SettingRow
              icon="add"
              tone="primary"
              title="Create New Category"
              onPress={() => setSheet('creation')}
            />
          }
          empty={{ title: 'No categories available' }}
          onPick={(categoryId) => change({ categoryId })}
          onClose={() => setSheet(null)}
        />
      )}
      {sheet === 'creation' && (
        <AddCategoryModal visible onCategoryCreated={take} onClose={() => setSheet(null)} />
      )}
    </>
  )
}

/** Says once that there is no category to choose, or that none could be read. */
function useMissingCategoriesNotice({ categories, isCreating, isRoute }: ItemEditor, onCreate: () => void) {
  const { query, options } = categories
  const isTold = useRef(false)

  const tell = useEffectEvent(async () => {
    if (!isCreating) {
      if (query.isError) showAlert('Error', 'Failed to load item data. Please try again.')
      else showAlert('No Categories Available', 'Please create at least one category.')
    } else if (query.isError) {
      const lists = isRoute ? 'categories' : 'categories and departments'
      showAlert('Error', `Failed to load ${lists}. Please try again later.`)
    } else {
      const title = isRoute ? 'No Categories Available' : 'No categories available'
      const message = 'Please create at least one category before adding items.'
      if (await confirm({ title, message, confirmText: 'Create Category' })) onCreate()
    }
  })

  const isDue = (isCreating || isRoute) && options.length === 0 && !query.isPending
  useEffect(() => {
    if (!isDue || isTold.current) return
    isTold.current = true
    void tell()
  }, [isDue])
}
