type Filters = Readonly<Record<string, unknown>>
type Id = string | null | undefined

/**
 * The filters of a key. A key without a field covers all values of that field, so a missing argument leaves the field
 * out. A missing location means every location. Any other null is a value: `parentId: null` finds the top categories.
 */
const fields = (values: Filters): Filters =>
  Object.fromEntries(
    Object.entries(values).filter(
      ([name, value]) => value !== undefined && !(name === 'locationId' && value === null),
    ),
  )

/** The keys that every family has. `list` is the key of one filtered list. */
const family = <Root extends string>(root: Root) => ({
  all: () => [root] as const,
  lists: () => [root, 'list'] as const,
  list: (filters: Filters = {}) => [root, 'list', fields(filters)] as const,
  details: () => [root, 'detail'] as const,
  detail: (id: string | number) => [root, 'detail', id] as const,
})

const items = family('items')
const categories = family('categories')
const departments = family('departments')
const tables = family('tables')
const modifiers = family('modifiers')
const tickets = family('tickets')
const onlineOrders = family('online-orders')
const discounts = family('discounts')
const transactions = family('transactions')
const variations = family('variations')
const customers = family('customers')
const locations = family('locations')

/** The user is part of the key, so that two users never share units. */
const unitsOf = (userId: Id) => ['units', { userId: userId || 'no-user' }] as const

export const teamQueryKeys = {
  all: ['team'] as const,
  members: () => ['team', 'members'] as const,
  member: (id: Id) => ['team', 'members', id] as const,
  jobRoles: () => ['team', 'jobRoles'] as const,
  sessions: () => ['team', 'sessions'] as const,
  currentSession: () => ['team', 'sessions', 'current'] as const,
}

/** The keys of the query cache: whoever reads or refreshes cached data names it by these. */
export const queryKeys = {
  items: {
    ...items,
    byCategory: (categoryId: Id, locationId?: Id) => items.list({ categoryId, locationId }),
    byBarcode: (barcode: string, locationId?: Id) => ['items', 'barcode', barcode, locationId] as const,
    search: (search: string, locationId?: Id) => items.list({ search, locationId }),
  },
  categories: {
    ...categories,
    withCounts: (locationId?: Id, includeInactive = false) =>
      categories.list({ withCounts: true, locationId, includeInactive: includeInactive || undefined }),
    hierarchy: (locationId?: Id) => categories.list({ hierarchy: true, locationId }),
    subcategories: (parentId: Id, locationId?: Id) => categories.list({ parentId, locationId }),
  },
  departments: {
    ...departments,
    withCounts: (locationId?: Id, includeInactive = false) =>
      departments.list({ withCounts: true, locationId, includeInactive: includeInactive || undefined }),
    /** Not in the team family: with it, saving an assignment would load them again while their sheet closes. */
    candidates: (sort: string, departmentId: string, locationId?: Id) =>
      ['department-candidates', sort, departmentId, locationId] as const,
  },
  passkeys: family('passkeys'),
  appUpdate: () => ['app-update', 'user'] as const,
  taxes: { ...family('taxes'), amountDue: (ticket: Filters) => ['taxes', 'amount-due', ticket] as const },
  ingredients: family('ingredients'),
  loyalty: family('loyalty'),
  floors: family('floors'),
  tables: {
    ...tables,
    withStatus: (locationId?: Id) => tables.list({ withStatus: true, locationId }),
  },
  modifiers: {
    ...modifiers,
    forItem: (itemId: Id) => modifiers.list({ itemId }),
  },
  tickets: {
    ...tickets,
    byStatus: (status: string, locationId?: Id) => tickets.list({ status, locationId }),
    byAssignee: (assignedTo: Id, locationId?: Id) => tickets.list({ assignedTo, locationId }),
    byCreator: (createdBy: Id, locationId?: Id) => tickets.list({ createdBy, locationId }),
    search: (search: string, locationId?: Id) => tickets.list({ search, locationId }),
    withTeamInfo: (filters: Filters = {}) => tickets.list({ withTeamInfo: true, ...filters }),
    assignments: (ticketId: string) => [...tickets.detail(ticketId), 'assignments'] as const,
    items: (ticketId: string) => [...tickets.detail(ticketId), 'items'] as const,
    stats: (locationId?: Id) => ['tickets', 'stats', fields({ locationId })] as const,
    teamMemberStats: (teamMemberId: Id, locationId?: Id) =>
      ['tickets', 'team-member-stats', fields({ teamMemberId, locationId })] as const,
  },
  savedOrders: family('saved-orders'),
  onlineOrders: {
    ...onlineOrders,
    list: (locationId?: Id) => onlineOrders.list({ locationId }),
    byStatus: (status: string, locationId?: Id) => onlineOrders.list({ status, locationId }),
  },
  discounts: {
    ...discounts,
    active: (locationId?: Id) => discounts.list({ active: true, locationId }),
    types: () => ['discounts', 'types'] as const,
  },
  transactions: {
    ...transactions,
    recent: (count = 20, locationId?: Id) => transactions.list({ recent: count, locationId }),
  },
  variations: {
    ...variations,
    byItem: (itemId: Id, locationId?: Id) => variations.list({ itemId, locationId }),
    recipeLinks: (variationId: string) => [...variations.detail(variationId), 'recipes'] as const,
    recipe: (recipeId: Id) => [...variations.all(), 'recipe', recipeId] as const,
    linkableRecipes: (userId: Id) => [...variations.all(), 'recipes', { userId }] as const,
  },
  customers: {
    ...customers,
    search: (search: string, locationId?: Id) => customers.list({ search, locationId }),
  },
  locations: {
    ...locations,
    byUser: (userId: Id) => locations.list({ userId }),
    posPolicies: (userId: string, locationIds: string[]) => ['location-pos-policies', userId, ...locationIds],
  },
  reconciliation: (check: string) => ['reconciliation', check] as const,
  units: {
    all: (userId?: Id) => unitsOf(userId),
    lists: (userId?: Id) => [...unitsOf(userId), 'list'] as const,
    list: (filters: Filters & { userId?: Id } = {}) => {
      const userId = filters.userId || 'no-user'
      return [...unitsOf(userId), 'list', fields({ ...filters, userId })] as const
    },
    details: (userId?: Id) => [...unitsOf(userId), 'detail'] as const,
    detail: (unitId: string, userId?: Id) => [...unitsOf(userId), 'detail', unitId] as const,
    byCategory: (category: string, userId?: Id) =>
      [...unitsOf(userId), 'list', { category, userId: userId || 'no-user' }] as const,
    system: () => [...unitsOf('system'), { system: true }] as const,
    available: (userId?: Id) => [...unitsOf(userId), 'available'] as const,
  },
}

/** The key to refresh after a change of one entity. */
export const invalidationHelpers = {
  invalidateItems: queryKeys.items.all,
  invalidateItem: queryKeys.items.detail,
  invalidateItemsByCategory: queryKeys.items.byCategory,
  invalidateCategories: queryKeys.categories.all,
  invalidateCategory: queryKeys.categories.detail,
  invalidateDepartments: queryKeys.departments.all,
  invalidateDepartment: queryKeys.departments.detail,
  invalidateFloors: queryKeys.floors.all,
  invalidateFloor: queryKeys.floors.detail,
  invalidateTables: queryKeys.tables.all,
  invalidateTable: queryKeys.tables.detail,
  invalidateModifiers: queryKeys.modifiers.all,
  invalidateModifier: queryKeys.modifiers.detail,
  invalidateUnits: queryKeys.units.all,
  invalidateUnit: queryKeys.units.detail,
  invalidateDiscounts: queryKeys.discounts.all,
  invalidateDiscount: queryKeys.discounts.detail,
  invalidateDiscountTypes: queryKeys.discounts.types,
  invalidateLocations: queryKeys.locations.all,
  invalidateLocation: queryKeys.locations.detail,
}
