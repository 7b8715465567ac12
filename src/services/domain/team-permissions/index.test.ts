/*
 * Checks how stored role data and members' own records become permission sets. A small helper
 * flattens a set into lines of granted actions, so the tables can compare short texts; the order
 * of resources and actions in the module under test therefore matters here. Role cases go through
 * normalizePermissions, operator cases through resolveEffectivePermissions, and the last table
 * covers what is kept of a member's own record.
 */
import type { PermissionSet } from '@/types/team'

import {
  BUILT_IN_ROLE_TEMPLATES,
  createAllAccessPermissions,
  createEmptyPermissions,
  mergePermissions,
  normalizeMemberPermissionOverrides,
  normalizePermissions,
  resolveBuiltInRoleKey,
  resolveEffectivePermissions,
} from './index'

/** What is allowed, as "pos: create read". */
const granted = (permissions: PermissionSet) =>
  Object.entries(permissions)
    .map(([resource, actions]) => [
      resource,
      Object.keys(actions).filter((name) => Reflect.get(actions, name)),
    ])
    .filter(([, actions]) => actions!.length > 0)
    .map(([resource, actions]) => `${resource}: ${(actions as string[]).join(' ')}`)

// Case and outer spaces don't count. An empty, missing or unknown name ends as "custom", which has
// no template.
test.each([
  ['  MANAGER ', 'manager'],
  ['Sales', 'staff'],
  ['Staff/Sales Associate', 'staff'],
  ['', 'custom'],
  [undefined, 'custom'],
  ['Barista', 'custom'],
])('the role name %p stands for %s', (name, key) => expect(resolveBuiltInRoleKey(name)).toBe(key))

test('the built-in roles', () => {
  const all = 'create read update delete'
  // The order counts too: templates as they are listed, actions with the four common ones first
  // and the ticket actions after them.
  expect(BUILT_IN_ROLE_TEMPLATES.map(({ key, permissions }) => [key, ...granted(permissions)])).toEqual([
    ['owner', ...granted(createAllAccessPermissions())],
    [
      'manager',
      `pos: ${all} complete_ticket charge_cart void_ticket`,
      `team: ${all}`,
      'reports: read',
      `inventory: ${all}`,
      `customers: ${all}`,
      'settings: read update',
    ],
    [
      'cashier',
      'pos: create read update complete_ticket charge_cart void_ticket',
      'inventory: read',
      'customers: create read update',
    ],
    ['staff', 'pos: create read update charge_cart void_ticket', 'inventory: read', 'customers: read'],
  ])
  // Resources without a granted action drop out of the list, so six lines mean that no resource
  // was left empty.
  expect(granted(createAllAccessPermissions())).toHaveLength(6)
})

/**
 * What a role outside the templates gets from a stored pos.update alone: the other three actions
 * are derived from it.
 */
const derived = 'pos: update complete_ticket charge_cart void_ticket'

// Cases without a name count as custom roles, so derivation applies. A Manager without a level is
// taken to stand at the template's 80; with level 50 the test 50 >= 80 fails and the role is
// treated like a custom one.
test.each<{ why: string; stored: unknown; name?: string; level?: number; gives: string[] }>([
  { why: 'only true counts', stored: { pos: { read: 1, create: 'true', update: null } }, gives: [] },
  { why: 'what is no record holds nothing', stored: '{"*":true}', gives: [] },
  { why: 'the text "true" is no "*"', stored: { '*': 'true' }, gives: [] },
  {
    why: '"*" is everything under any role',
    stored: { '*': true },
    name: 'Cashier',
    level: 1,
    gives: granted(createAllAccessPermissions()),
  },
  { why: 'an own role that may change may finish', stored: { pos: { update: true } }, gives: [derived] },
  {
    why: 'a built-in role is as stored',
    stored: { pos: { update: true } },
    name: 'Manager',
    gives: ['pos: update'],
  },
  {
    why: 'at its level too',
    stored: { pos: { update: true } },
    name: 'Manager',
    level: 80,
    gives: ['pos: update'],
  },
  {
    why: 'below it, the name says nothing',
    stored: { pos: { update: true } },
    name: 'Manager',
    level: 50,
    gives: [derived],
  },
  {
    why: 'a stored denial stands',
    stored: { pos: { update: true, void_ticket: false } },
    gives: ['pos: update complete_ticket charge_cart'],
  },
  {
    why: 'whoever may create may charge',
    stored: { pos: { create: true } },
    gives: ['pos: create charge_cart'],
  },
  { why: 'an older key derives nothing', stored: { 'pos:payments': true }, gives: ['pos: update'] },
  {
    why: 'managing does not imply reading',
    stored: { 'dashboard:customers:manage': true },
    gives: ['customers: create update delete'],
  },
])('a stored role: $why', ({ stored, name, level, gives }) => {
  const permissions = normalizePermissions(stored, name, level)
  expect(granted(permissions)).toEqual(gives)
  // A second pass must change nothing. The first one writes a boolean for every action, and a
  // stored false keeps derivation from adding it later.
  expect(normalizePermissions(permissions, name, level)).toEqual(permissions)
  // The base with all access must not leak through. No role name is passed either, yet a Manager's
  // lone "pos: update" gains nothing, because the other actions are already stored as false.
  expect(mergePermissions(createAllAccessPermissions(), permissions)).toEqual(permissions)
})

// In the last case update brings complete_ticket and charge_cart along, while the stored false
// holds back void_ticket, which would otherwise follow as well.
test.each<{ why: string; role?: unknown; member: unknown; gives: string[] }>([
  {
    why: 'without the mode, a denial has no effect',
    role: { pos: { delete: true } },
    member: { pos: { delete: false } },
    gives: ['pos: delete'],
  },
  {
    why: 'with it, the denial beats the role',
    role: { pos: { delete: true } },
    member: { override_mode: 'member', pos: { delete: false } },
    gives: [],
  },
  {
    why: 'a grant adds to the role',
    role: { team: { read: true } },
    member: { __member_permission_overrides__: true, reports: { read: true } },
    gives: ['team: read', 'reports: read'],
  },
  {
    why: 'a member without a role has the grants alone, with what follows from them',
    member: { override_mode: 'member', pos: { update: true, void_ticket: false } },
    gives: ['pos: update complete_ticket charge_cart'],
  },
])('an operator: $why', ({ role, member, gives }) => {
  expect(granted(resolveEffectivePermissions({ rolePermissions: role, memberPermissions: member }))).toEqual(
    gives,
  )
})

// In the first case pos disappears altogether, since 1 is no boolean and nothing else is decided
// there. "fly" is no known action and "*" is not copied, but the false for team.read stays,
// because a denial is a decision too.
test.each([
  {
    why: 'keeps booleans only',
    stored: { override_mode: 'member', '*': true, pos: { delete: 1 }, team: { read: false, fly: true } },
    gives: { override_mode: 'member', team: { read: false } },
  },
  {
    why: 'names the mode for the older mark',
    stored: { __member_permission_overrides__: true, pos: { void_ticket: true } },
    gives: { override_mode: 'member', pos: { void_ticket: true } },
  },
  { why: 'is empty outside the mode', stored: createEmptyPermissions(), gives: {} },
  { why: 'is empty for anything else', stored: ['member'], gives: {} },
])('a member’s own permissions: $why', ({ stored, gives }) =>
  expect(normalizeMemberPermissionOverrides(stored)).toEqual(gives),
)
