/** SQL for the id of the department that makes `item`: its own, else that of its category. */
export const itemDepartmentId = `coalesce(
  item.department_id, (SELECT department_id FROM pos_categories WHERE id = item.category_id)
)`
