/*
 * Translates permission keys from older saved roles into actions on today's resources.
 * normalizePermissions looks up each key whose stored value is exactly true, and the grants of
 * several keys add up. The keys must stay spelled as they are stored, or those roles lose the
 * rights.
 */
import type { PermissionAction, PermissionResource } from '@/types/team'

/**
 * A resource left out is not granted. Most "manage" keys leave out read, so a role needs the
 * matching "read" key beside them; "dashboard:team-members:manage" includes it.
 * "dashboard:customers:manage" alone gives create, update and delete.
 */
export type GrantedActions = { [Resource in PermissionResource]?: readonly PermissionAction<Resource>[] }

/** What the keys of roles saved by older versions allow. */
export const legacyGrants: Record<string, GrantedActions> = {
  'dashboard:overview:read': { pos: ['read'] },
  'dashboard:transactions:read': { pos: ['read'] },
  'dashboard:invoices:read': { pos: ['read'] },
  'dashboard:customers:read': { customers: ['read'] },
  'dashboard:customers:manage': { customers: ['create', 'update', 'delete'] },
  'dashboard:expenses:read': { reports: ['read'] },
  'dashboard:storage:read': { inventory: ['read'] },
  'dashboard:storage:manage': { inventory: ['create', 'update', 'delete'] },
  'dashboard:purchase-orders:read': { inventory: ['read'] },
  'dashboard:purchase-orders:manage': { inventory: ['create', 'update'] },
  'dashboard:recipes:read': { inventory: ['read'] },
  'dashboard:recipes:manage': { inventory: ['create', 'update'] },
  'dashboard:inventory:read': { inventory: ['read'] },
  'dashboard:inventory:manage': { inventory: ['create', 'update', 'delete'] },
  'dashboard:reports:read': { reports: ['read'] },
  'dashboard:shifts:read': { reports: ['read'] },
  'dashboard:settings:read': { settings: ['read'] },
  'dashboard:settings:manage': { settings: ['create', 'update'] },
  'dashboard:team-members:read': { team: ['read'] },
  'dashboard:team-members:manage': { team: ['create', 'read', 'update', 'delete'] },
  'pos:orders': { pos: ['read'] },
  'pos:payments': { pos: ['update'] },
  'pos:refunds': { pos: ['delete'] },
  'pos:customers': { customers: ['read'] },
  'pos:inventory': { inventory: ['read'] },
  'pos:discounts': { pos: ['update'] },
  'pos:reports': { reports: ['read'] },
  'pos:settings': { settings: ['read'] },
}
