import type { BuiltInRoleKey, JobRole, PermissionSet, TeamMember } from '@/types/team'

import { isBusinessOwnerTeamMember } from '../team-owner'
import { isManagerial } from './approver'
import {
  actionsOf,
  canAccessAdminFeatures,
  canAccessAllData,
  canAccessFullSettings,
  canEndDay,
  canViewAllTickets,
  hasPermission,
  PERMISSION_RESOURCES,
  resolveBuiltInRoleKey,
  resolveEffectivePermissions,
} from './index'

type Role = Pick<JobRole, 'name' | 'level' | 'permissions'>

/** The rights of a role, or of one member with it. */
export interface Standing {
  /** Without one there is no right but the member's own. */
  role?: Role | null
  member?: Partial<Pick<TeamMember, 'permissions' | 'user_id' | 'business_owner_id'>> | null
}

/** Some powers come with the name or the level of a role alone. */
const POWERS: ((key: BuiltInRoleKey, permissions: PermissionSet, role?: Role | null) => boolean)[] = [
  canAccessAdminFeatures,
  canAccessAllData,
  canAccessFullSettings,
  canViewAllTickets,
  canEndDay,
  (_key, _permissions, role) => isManagerial(role),
]

function listRights({ role, member }: Standing): boolean[] {
  const permissions = resolveEffectivePermissions({
    rolePermissions: role?.permissions,
    memberPermissions: member?.permissions,
    roleName: role?.name,
    roleLevel: role?.level,
  })
  const key = resolveBuiltInRoleKey(role?.name)
  return [
    ...PERMISSION_RESOURCES.flatMap((resource) =>
      actionsOf(resource).map((action) => hasPermission(permissions, resource, action)),
    ),
    ...POWERS.map((has) => has(key, permissions, role)),
  ]
}

/** Whether one has every right of the other, and stands as high. Nobody comes up to the owner. */
export function covers(one: Standing, other: Standing): boolean {
  if (isBusinessOwnerTeamMember(other.member ?? {}, other.role)) return false
  const rights = listRights(one)
  return (
    (one.role?.level ?? 0) >= (other.role?.level ?? 0) &&
    listRights(other).every((isGranted, index) => !isGranted || rights[index])
  )
}
