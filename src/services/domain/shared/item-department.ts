import type { CatalogItem, Department } from '@/types/catalog'

// Which department makes an item: its own, else that of its category. `platform/database/item-department.ts` answers
// for the tables of the device.

type Id = string | null | undefined

export const departmentIdOf = (
  { department_id, category_id }: Pick<CatalogItem, 'department_id' | 'category_id'>,
  findOfCategory: (categoryId: string) => Id,
): string | null => department_id ?? findOfCategory(category_id ?? '') ?? null

const department = 'department:pos_departments(id, name, is_active)'

/** What a read of the backend's `pos_items` needs for `departmentOf`. */
export const departmentColumns = `${department}, category:pos_categories(${department})` as const

type Named = Pick<Department, 'id' | 'name' | 'is_active'>

export interface WithDepartments {
  department: Named | null
  category: { department: Named | null } | null
}

/** The backend's items still name a department that was deleted. Those of the device do not. */
export const departmentOf = ({ department, category }: WithDepartments): Named | null | undefined =>
  [department, category?.department].find((one) => one?.is_active)
