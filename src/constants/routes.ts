/*
 * Maps the path of a signed-in screen to the right that guards it, and looks that right up. A
 * navigator's folder and a screen's name go through `pathIn`, and the path that results is the key
 * for `findRight`. The lookup is by exact key, group folders in parentheses included, so a right
 * set on a parent does not reach its children. For example `/(auth)/(tabs)/settings` is null,
 * while `/(auth)/(tabs)/settings/checkout` needs `settings`. The `satisfies` clause checks each
 * value against `PermissionResource` and still keeps the literal keys, on which the types below
 * depend.
 */
import type { PermissionResource } from '@/types/team'

/** Every signed-in route, with the right to read that opens it (null: none). Tabs, tiles and links all use this. */
export const ROUTES = {
  // The frame
  '/(auth)/(tabs)': null,
  '/(auth)/(tabs)/menu': null,
  '/(auth)/(tabs)/notifications': null,
  '/(auth)/(tabs)/search': null,
  '/(auth)/(modals)/search': null,
  '/(auth)/(modals)/barcode-scanner': null,

  // Taking payment
  '/(auth)/(modals)/payment-success': null,
  '/(auth)/(modals)/loyalty-qualification': null,
  '/(auth)/(modals)/cash': 'pos',
  '/(auth)/(modals)/finalize-payment': 'pos',
  '/(auth)/(modals)/mobile': 'pos',
  '/(auth)/(modals)/mobile-money': 'pos',
  '/(auth)/(modals)/more-payment-methods': 'pos',
  '/(auth)/(modals)/payment': 'pos',
  '/(auth)/(modals)/payment-methods': 'pos',
  '/(auth)/(modals)/payment-provider-selection': 'pos',
  '/(auth)/(modals)/tap': 'pos',

  // Tickets and tables
  '/(auth)/(tabs)/tickets': null,
  '/(auth)/(modals)/saved-orders': 'pos',
  '/(auth)/(features)/table-management': 'pos',

  // Sales and money. Without the "reports" right, reports show the operator's own sales.
  '/(auth)/(tabs)/transactions': null,
  '/(auth)/(modals)/transaction-info': null,
  '/(auth)/(screens)/transaction-detail': null,
  '/(auth)/(tabs)/reports': null,
  '/(auth)/(tabs)/reports/customizereport': null,
  '/(auth)/(tabs)/reports/(modals)/date-time-filter': null,
  '/(auth)/(tabs)/reports/(modals)/time-picker': null,
  '/(auth)/(modals)/analytics': 'reports',
  '/(auth)/(modals)/reconciliation': 'reports',
  '/(auth)/(tabs)/expense': 'pos',

  // The catalog
  '/(auth)/(tabs)/items': 'inventory',
  '/(auth)/(tabs)/inventory': 'inventory',
  '/(auth)/items/discounts': 'inventory',
  '/(auth)/item-discount-create': 'inventory',
  '/(auth)/item-discount-edit': 'inventory',
  '/(auth)/(features)/manage-modifiers': 'inventory',
  '/(auth)/(modals)/create-item': 'inventory',
  '/(auth)/(modals)/edit-item': 'inventory',
  '/(auth)/(modals)/gemini-description-modal': 'inventory',
  '/(auth)/(modals)/add-variation': 'inventory',
  '/(auth)/(modals)/create-variation': 'inventory',
  '/(auth)/(modals)/edit-variation': 'inventory',
  '/(auth)/(modals)/adjust-stock': 'inventory',
  '/(auth)/(modals)/edit-stock': 'inventory',
  '/(auth)/(modals)/manage-stock': 'inventory',
  '/(auth)/(modals)/category-details': 'inventory',
  '/(auth)/(modals)/create-category': 'inventory',
  '/(auth)/(modals)/edit-category': 'inventory',
  '/(auth)/(modals)/move-category-confirmation': 'inventory',
  '/(auth)/(modals)/parent-category-selection': 'inventory',
  '/(auth)/(modals)/assign-items': 'inventory',
  '/(auth)/(modals)/assign-categories-to-department': 'inventory',
  '/(auth)/(modals)/assign-items-to-department': 'inventory',
  '/(auth)/(modals)/assign-team-members-to-department': 'inventory',
  '/(auth)/(modals)/add-unit': 'inventory',
  '/(auth)/(modals)/create-unit': 'inventory',
  '/(auth)/(modals)/custom-unit': 'inventory',
  '/(auth)/(modals)/select-unit': 'inventory',
  '/(auth)/(modals)/unit-detail': 'inventory',

  // Customers
  '/(auth)/(tabs)/customers': 'customers',
  '/(auth)/(modals)/create-customer': 'customers',
  '/(auth)/(modals)/customer-details': 'customers',
  '/(auth)/(modals)/import-contacts': 'customers',

  // Staff
  '/(auth)/(tabs)/teams': 'team',
  '/(auth)/(screens)/team-member-create': 'team',
  '/(auth)/(screens)/team-member-edit': 'team',

  // Settings. Without the right, the list only has this device and its updates.
  '/(auth)/(tabs)/settings': null,
  '/(auth)/(tabs)/settings/app-update': null,
  '/(auth)/hardware': null,
  '/(auth)/(modals)/device-info': null,
  '/(auth)/(modals)/printer-settings': null,
  '/(auth)/(modals)/connect-printer': null,
  '/(auth)/(modals)/select-printer': null,
  '/(auth)/(tabs)/settings/checkout': 'settings',
  '/(auth)/(tabs)/settings/delete-account': 'settings',
  '/(auth)/(tabs)/settings/email-reports': 'settings',
  '/(auth)/(tabs)/settings/help': 'settings',
  '/(auth)/(tabs)/settings/notifications': 'settings',
  '/(auth)/(tabs)/settings/pos-policy': 'settings',
  '/(auth)/(tabs)/settings/security': 'settings',
  '/(auth)/(tabs)/settings/theme': 'settings',
  '/(auth)/(tabs)/settings/tickets': 'settings',
  '/(auth)/(tabs)/profile': 'settings',
  '/(auth)/complete-profile': 'settings',
  '/(auth)/security': 'settings',
  '/(auth)/(modals)/edit-profile': 'settings',
  '/(auth)/(modals)/payment-settings': 'settings',
  '/(auth)/(modals)/taxes': 'settings',

  // Sharing
  '/(auth)/(features)/admob': null,
  '/(auth)/(features)/social-sharing': null,
  '/(auth)/(modals)/pavri': null,
  '/(auth)/(modals)/spotify': null,
  '/(auth)/(modals)/yobi': null,
} as const satisfies Record<string, PermissionResource | null>

/**
 * The union of the keys above, so a new entry in `ROUTES` extends it without a second list. It
 * stays this narrow because `ROUTES` has no type annotation: as a plain `Record<string, …>` its
 * keys would widen to `string`, and the check on `SALE_SCREEN` would accept any text. The type
 * works at compile time alone. `findRight` takes any string and casts it, and a path without an
 * entry gives undefined, which `??` turns into null. `pathIn` drops just a final `/index`: the
 * folder `/(auth)/(tabs)` with the name `index` gives `/(auth)/(tabs)`, the key of the sale
 * screen.
 */
export type RoutePath = keyof typeof ROUTES

/** Also the folder of the tabs. */
export const SALE_SCREEN = '/(auth)/(tabs)' satisfies RoutePath

/** Null also for a folder that is no route. Its screens need their own rights. */
export const findRight = (path: string): PermissionResource | null => ROUTES[path as RoutePath] ?? null

/** The path of a screen, from its folder and its name in that folder's navigator. */
export const pathIn = (folder: string, name: string): string => `${folder}/${name}`.replace(/\/index$/, '')
