export const SUB_TABS = [
  { value: 'items', label: 'All items', icon: 'cube-outline' },
  { value: 'categories', label: 'Categories', icon: 'folder-outline' },
  { value: 'departments', label: 'Departments', icon: 'business-outline' },
  { value: 'discounts', label: 'Discounts', icon: 'pricetag-outline' },
  { value: 'units', label: 'Units', icon: 'resize-outline' },
] as const

export type SubTab = (typeof SUB_TABS)[number]['value']
