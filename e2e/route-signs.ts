/*
 * Ties a route to something on screen that shows it has opened, and turns that entry into a
 * Playwright locator for a given page. An entry is either a name, looked up as a heading or a
 * dialog, or a function that picks its own element. Nothing here waits or asserts: the caller
 * hands the locator to an expectation, which looks the element up afresh on each try. So a sign
 * may be asked for before its screen has been drawn.
 */
import type { Locator, Page } from '@playwright/test'

import type { RoutePath } from '../src/constants/routes'

/** A heading, or the name of a sheet; a control where there is neither. */
type Sign = string | RegExp | ((page: Page) => Locator)

/**
 * Takes the name now and the page later, so the table can be built once, before there is a page.
 * The name is not matched exactly: a string also fits as part of a longer label and in either
 * case, so 'Reports' would find a button called "Sales reports".
 */
const button = (name: string | RegExp) => (page: Page) => page.getByRole('button', { name })

/** What shows that a route has opened. One that is missing here is a type error. */
const SIGNS: Record<RoutePath, Sign> = {
  '/(auth)/(tabs)': (page) => page.getByRole('textbox', { name: 'Search items' }),
  '/(auth)/(tabs)/menu': button('Reports'),
  '/(auth)/(tabs)/notifications': 'Activity',
  '/(auth)/(tabs)/search': (page) => page.getByPlaceholder('Search', { exact: true }),
  '/(auth)/(modals)/search': 'Search',
  '/(auth)/(modals)/barcode-scanner': 'Scan Barcode',

  '/(auth)/(modals)/payment-success': (page) => page.getByText('Payment Successful'),
  '/(auth)/(modals)/loyalty-qualification': 'Loyalty Qualification',
  '/(auth)/(modals)/cash': 'Cash Payment',
  '/(auth)/(modals)/finalize-payment': button('Record Payment'),
  '/(auth)/(modals)/mobile': 'Mobile Payment',
  '/(auth)/(modals)/mobile-money': /Airtel Kenya$/,
  '/(auth)/(modals)/more-payment-methods': 'More payment methods',
  '/(auth)/(modals)/payment': 'Payment',
  '/(auth)/(modals)/payment-methods': 'Payment',
  '/(auth)/(modals)/payment-provider-selection': 'Lipa Namba',
  '/(auth)/(modals)/tap': 'Card Payment',

  '/(auth)/(tabs)/tickets': button('Tickets Menu'),
  '/(auth)/(modals)/saved-orders': 'All orders',
  '/(auth)/(features)/table-management': 'Tables & Floors',

  '/(auth)/(tabs)/transactions': 'Transactions',
  '/(auth)/(modals)/transaction-info': 'Payment Info',
  '/(auth)/(screens)/transaction-detail': 'Transaction Information',
  '/(auth)/(tabs)/reports': /Reports$/,
  '/(auth)/(tabs)/reports/customizereport': 'Customize report',
  '/(auth)/(tabs)/reports/(modals)/date-time-filter': 'Customize Report',
  '/(auth)/(tabs)/reports/(modals)/time-picker': 'Select time',
  '/(auth)/(modals)/analytics': 'Analytics',
  '/(auth)/(modals)/reconciliation': 'Reconciliation',
  '/(auth)/(tabs)/expense': 'Expenses',

  '/(auth)/(tabs)/items': 'All Items',
  '/(auth)/(tabs)/inventory': 'Inventory',
  '/(auth)/items/discounts': 'Discounts',
  '/(auth)/item-discount-create': 'Create discount',
  '/(auth)/item-discount-edit': 'OPTIONS',
  '/(auth)/(features)/manage-modifiers': 'Add-Ons & Modifiers',
  '/(auth)/(modals)/create-item': 'Create item',
  '/(auth)/(modals)/edit-item': 'Variations',
  '/(auth)/(modals)/gemini-description-modal': 'Generate description',
  '/(auth)/(modals)/add-variation': 'Add variation',
  '/(auth)/(modals)/create-variation': 'Add Variation',
  '/(auth)/(modals)/edit-variation': 'Edit variation',
  '/(auth)/(modals)/adjust-stock': 'Adjust Stock',
  '/(auth)/(modals)/edit-stock': 'Manage stock',
  '/(auth)/(modals)/manage-stock': 'Manage stock',
  '/(auth)/(modals)/category-details': /^Items \([1-9]/,
  '/(auth)/(modals)/create-category': 'Create category',
  '/(auth)/(modals)/edit-category': 'Edit category',
  '/(auth)/(modals)/move-category-confirmation': 'Move category',
  '/(auth)/(modals)/parent-category-selection': 'Parent category',
  '/(auth)/(modals)/assign-items': 'Assign items to Soft drinks',
  '/(auth)/(modals)/assign-categories-to-department': 'Assign categories',
  '/(auth)/(modals)/assign-items-to-department': 'Assign items',
  '/(auth)/(modals)/assign-team-members-to-department': 'Assign team members',
  '/(auth)/(modals)/add-unit': 'Add unit',
  '/(auth)/(modals)/create-unit': 'Create unit',
  '/(auth)/(modals)/custom-unit': 'Create custom unit',
  '/(auth)/(modals)/select-unit': 'Select unit',
  '/(auth)/(modals)/unit-detail': 'Units',

  '/(auth)/(tabs)/customers': 'Customers',
  '/(auth)/(modals)/create-customer': 'New customer',
  '/(auth)/(modals)/customer-details': 'Additional Information',
  '/(auth)/(modals)/import-contacts': 'Import Contacts',

  '/(auth)/(tabs)/teams': 'Team',
  '/(auth)/(screens)/team-member-create': 'New team member',
  '/(auth)/(screens)/team-member-edit': 'Personal information',

  '/(auth)/(tabs)/settings': 'Settings',
  '/(auth)/(tabs)/settings/app-update': 'App update',
  '/(auth)/hardware': 'Hardware',
  '/(auth)/(modals)/device-info': 'Device details',
  '/(auth)/(modals)/printer-settings': 'Thermal Printers',
  '/(auth)/(modals)/connect-printer': 'Add Printer',
  '/(auth)/(modals)/select-printer': 'Select Bluetooth Printer',
  '/(auth)/(tabs)/settings/checkout': 'Checkout',
  '/(auth)/(tabs)/settings/delete-account': 'Delete Account',
  '/(auth)/(tabs)/settings/email-reports': 'Email Reports',
  '/(auth)/(tabs)/settings/help': 'Help',
  '/(auth)/(tabs)/settings/notifications': 'Alert Settings',
  '/(auth)/(tabs)/settings/pos-policy': 'POS policy',
  '/(auth)/(tabs)/settings/security': 'Security',
  '/(auth)/(tabs)/settings/theme': 'Appearance',
  '/(auth)/(tabs)/settings/tickets': 'Ticket display',
  '/(auth)/(tabs)/profile': 'Edit Profile',
  '/(auth)/complete-profile': 'Welcome to Zolva',
  '/(auth)/security': 'Passkeys',
  '/(auth)/(modals)/edit-profile': 'Edit Profile',
  '/(auth)/(modals)/payment-settings': 'Payment types',
  '/(auth)/(modals)/taxes': 'Taxes',

  '/(auth)/(features)/admob': 'Admob',
  '/(auth)/(features)/social-sharing': 'Share',
  '/(auth)/(modals)/pavri': (page) => page.getByText('pavri.example/amani'),
  '/(auth)/(modals)/spotify': (page) => page.getByText('Morning Market'),
  '/(auth)/(modals)/yobi': (page) => page.getByText('yobi.example/amani'),
}

/**
 * Gives the locator for a route's sign without touching the page yet, so it cannot fail here when
 * the element is absent. The sign proves only what is on screen. Two routes may share one, as
 * payment and payment-methods share 'Payment', and a caller who must tell them apart has to check
 * the address too.
 */
export function findSign(page: Page, route: RoutePath): Locator {
  const sign = SIGNS[route]
  // Exact matching matters for the plain strings: without it 'Payment' would also accept "Cash
  // Payment" or "Payment Info", and 'Add variation' could not be told from 'Add Variation', since
  // the loose match ignores case. Playwright leaves the option aside for a regular expression, so
  // /Reports$/ still fits any name with that ending.
  const named = (role: 'heading' | 'dialog', name: string | RegExp) =>
    page.getByRole(role, { name, exact: true })
  // A regular expression is an object to typeof, so it goes the way of the strings and only the
  // functions are called. The heading and the dialog are joined because a route may show its name
  // as either one, and the table does not say which.
  const found = typeof sign === 'function' ? sign(page) : named('heading', sign).or(named('dialog', sign))
  // An expectation such as toBeVisible throws when its locator fits several elements, which
  // happens when a sheet and the heading inside it bear the same name. Hidden matches are dropped
  // first and then the last in document order is taken. Turned round, the last match might be a
  // hidden one and the visible one would be missed.
  return found.filter({ visible: true }).last()
}
