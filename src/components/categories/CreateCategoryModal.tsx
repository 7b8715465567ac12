import { NewCategoryForm, type NewCategoryProps } from './form/NewCategoryForm'

/** The full form: a name, a parent and a department. */
export function CreateCategoryModal({ isVisible, ...form }: NewCategoryProps & { isVisible: boolean }) {
  return isVisible ? <NewCategoryForm {...form} isFull /> : null
}
