/** Stands for the items without a department, wherever departments are chosen. */
export const UNCATEGORIZED_ID = '__uncategorized__'
