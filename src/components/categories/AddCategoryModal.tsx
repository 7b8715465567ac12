import { NewCategoryForm, type NewCategoryProps } from './form/NewCategoryForm'

/** The small form, a name and a parent, for a category that is missing while something else is entered. */
export function AddCategoryModal({ visible, ...form }: NewCategoryProps & { visible: boolean }) {
  return visible ? <NewCategoryForm {...form} /> : null
}
