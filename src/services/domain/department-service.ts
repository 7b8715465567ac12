import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { cacheRows, fromLocalRows } from '@/services/domain/shared/catalog-copies'
import { safeExecuteQuery } from '@/services/platform/database/engine'
import { queryRecords } from '@/services/platform/database/records'
import { mayDeviceBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import type { CatalogItem, Category, Department } from '@/types/catalog'
import type { Database } from '@/types/database'
import type { TeamMember } from '@/types/team'

import { type CatalogScope, countCopies, toCondition, toFilters } from '@/services/domain/shared/scope'
import { changeRecord } from '@/services/domain/shared/change-record'
import { forIdsInTurn, orCopies, readAll, requireUserId } from '@/services/domain/shared/backend-reads'
import { isBusinessOwnerTeamMember } from './team-owner'
import { resolveValidLocationIdForUser } from '@/services/domain/location-service/valid-location'
import type { Edit } from '@/utils/changes'
import { logFailure } from '@/utils/errors'

type DepartmentTable = Database['public']['Tables']['pos_departments']

// Lists: from this device, too

async function cacheDepartments(departments: Department[]): Promise<void> {
  if (!(await cacheRows('pos_departments', departments, 'synced'))) {
    console.warn('Failed to cache departments offline')
  }
}

async function readLocalDepartments(scope: CatalogScope): Promise<Department[]> {
  const { where, values } = toCondition(scope)
  const rows = await queryRecords('pos_departments', where, values, 'name')
  return fromLocalRows<Department>('pos_departments', rows).map((department) => ({
    ...department,
    is_default: Boolean(department.is_default),
  }))
}

const ownScope = async (includeInactive: boolean, locationId?: string | null) => ({
  userId: await requireUserId(),
  includeInactive,
  locationId: locationId || getCurrentLocationId(),
})

export const getDepartments = (includeInactive = false, locationId?: string | null): Promise<Department[]> =>
  logFailure('Error fetching departments:', async () => {
    const scope = await ownScope(includeInactive, locationId)
    return readListed(
      () => fetchDepartments(scope),
      () => readLocalDepartments(scope),
    )
  })

async function fetchDepartments(scope: CatalogScope): Promise<Department[]> {
  const departments = await readAll(() =>
    supabase.from('pos_departments').select('*').match(toFilters(scope)).order('name'),
  )
  await cacheDepartments(departments)
  return departments
}

/** Where the backend has none, the departments on this device count. */
async function readListed(
  fetch: () => Promise<Department[]>,
  readCopies: () => Promise<Department[]>,
): Promise<Department[]> {
  const fetched = (await mayDeviceBeOnline()) ? await orCopies(fetch(), readCopies) : []
  return fetched.length > 0 ? fetched : readCopies()
}

type Counts = ReadonlyMap<string | null, number>

const withCounts = (departments: Department[], itemCounts: Counts, memberCounts: Counts): Department[] =>
  departments.map((department) => ({
    ...department,
    itemCount: itemCounts.get(department.id) ?? 0,
    teamMemberCount: memberCounts.get(department.id) ?? 0,
  }))

async function fetchWithCounts(scope: CatalogScope & { userId: string }): Promise<Department[]> {
  const [departments, members] = await Promise.all([
    readAll(() =>
      supabase
        .from('pos_departments')
        .select('*, items:pos_items(count)')
        .match({ ...toFilters(scope), ...toFilters(scope, 'items') })
        .order('name'),
    ),
    readAll(() =>
      supabase
        .from('team_members')
        .select('department_id')
        .match({ ...toFilters({ ...scope, userId: undefined }), business_owner_id: scope.userId })
        .not('department_id', 'is', null),
    ),
  ])
  const itemCounts = new Map(departments.map(({ id, items }) => [id, items[0]?.count ?? 0]))
  const memberCounts = new Map<string | null, number>()
  for (const { department_id } of members) {
    memberCounts.set(department_id, (memberCounts.get(department_id) ?? 0) + 1)
  }
  const rows = departments.map(({ items: _, ...department }) => department)
  await cacheDepartments(rows)
  return withCounts(rows, itemCounts, memberCounts)
}

/** With `itemCount` and `teamMemberCount`. */
export const getDepartmentsWithCounts = (
  includeInactive = false,
  locationId?: string | null,
): Promise<Department[]> =>
  logFailure('Error fetching departments with counts:', async () => {
    const scope = await ownScope(includeInactive, locationId)
    return readListed(
      () => fetchWithCounts(scope),
      async () =>
        withCounts(
          await readLocalDepartments(scope),
          await countCopies('pos_items', 'department_id', scope),
          await countCopies('offline_team_members', 'department_id', { ...scope, userId: undefined }),
        ),
    )
  })

// One department: backend only

export const getDepartmentById = (id: string): Promise<Department | null> =>
  logFailure('Error fetching department:', async () => {
    const own = { id, user_id: await requireUserId() }
    const { data } = await supabase
      .from('pos_departments')
      .select('*')
      .match(own)
      .maybeSingle()
      .throwOnError()
    return data
  })

export interface DepartmentDetails {
  department: Department
  /** Its own ones first, then those of its categories. */
  items: CatalogItem[]
  teamMembers: TeamMember[]
  categories: Category[]
}

const withCategory = '*, category:pos_categories(*), variations:pos_variations(*)'
const onlyWithCategory = '*, category:pos_categories!inner(*), variations:pos_variations(*)'

async function fetchItems(departmentId: string, scope: CatalogScope): Promise<CatalogItem[]> {
  const items = (select: string, filters: object) =>
    readAll(() =>
      supabase
        .from('pos_items')
        .select(select as typeof withCategory)
        .match({ ...toFilters(scope), ...filters, 'variations.is_active': true })
        .order('name'),
    )
  const [own, ofCategories] = await Promise.all([
    items(withCategory, { department_id: departmentId }),
    items(onlyWithCategory, { ...toFilters(scope, 'category'), 'category.department_id': departmentId }),
  ])
  const ownIds = new Set(own.map(({ id }) => id))
  return [...own, ...ofCategories.filter(({ id }) => !ownIds.has(id))] as CatalogItem[]
}

async function fetchTeamMembers(departmentId: string, userId: string, locationId: string | null) {
  const members: TeamMember[] = await readAll(() =>
    supabase
      .from('team_members')
      .select('*, job_role:job_roles(*)')
      .match({ business_owner_id: userId, department_id: departmentId, is_active: true })
      .order('preferred_name'),
  )
  return members.filter(
    (member) =>
      !locationId ||
      !member.location_id ||
      member.location_id === locationId ||
      isBusinessOwnerTeamMember(member),
  )
}

/** What belongs to the department at the current location. */
export const getDepartmentDetails = (id: string): Promise<DepartmentDetails> =>
  logFailure('Error fetching department details:', async () => {
    const department = await getDepartmentById(id)
    if (!department) throw new Error('Department not found')
    const { user_id: userId } = department
    const locationId = getCurrentLocationId()
    const scope = { userId, locationId }
    const [categories, items, teamMembers] = await Promise.all([
      readAll(() =>
        supabase
          .from('pos_categories')
          .select('*')
          .match({ ...toFilters(scope), department_id: id })
          .order('name'),
      ),
      fetchItems(id, scope),
      fetchTeamMembers(id, userId, locationId),
    ])
    return { department, items, teamMembers, categories }
  })

// Changes: backend only

/** Pass an id, so that a second try after a lost answer does not store the department twice. */
export const createDepartment = (fields: DepartmentTable['Insert']): Promise<Department> =>
  logFailure('Error creating department:', async () => {
    const userId = await requireUserId()
    const location_id = await resolveValidLocationIdForUser(userId)
    const row = { ...fields, user_id: userId, is_active: true, location_id }
    const { data } = await supabase.from('pos_departments').upsert(row).select().single().throwOnError()
    return data
  })

/** Also moves the department to the location where a new one would be. */
export const updateDepartment = (
  id: string,
  { loaded, changed }: Edit<DepartmentTable['Update']>,
): Promise<Department> =>
  logFailure('Error updating department:', async () => {
    const location_id = await resolveValidLocationIdForUser(await requireUserId())
    const edit = { loaded, changed: location_id ? { ...changed, location_id } : changed }
    return (await changeRecord('pos_departments', id, edit)).record
  })

/** Its items, categories and members still refer to it. */
export const deleteDepartment = (id: string): Promise<boolean> =>
  logFailure('Error deleting department:', async () => {
    const own = { id, user_id: await requireUserId() }
    await supabase.from('pos_departments').update({ is_active: false }).match(own).throwOnError()
    // An empty list on the backend is read from the copies on this device, which would bring the department back.
    await safeExecuteQuery('UPDATE pos_departments SET is_active = 0 WHERE id = ?', [id])
    return true
  })

async function assign(
  table: 'pos_items' | 'pos_categories' | 'team_members',
  ids: readonly string[],
  departmentId: string | null,
): Promise<boolean> {
  const owner = table === 'team_members' ? 'business_owner_id' : 'user_id'
  const own = { [owner]: await requireUserId() }
  await forIdsInTurn(ids, (some) =>
    supabase.from(table).update({ department_id: departmentId }).match(own).in('id', some).throwOnError(),
  )
  return true
}

export const bulkUpdateItemDepartment = (ids: readonly string[], departmentId: string | null) =>
  logFailure('Error bulk updating item departments:', () => assign('pos_items', ids, departmentId))

export const bulkUpdateCategoryDepartment = (ids: readonly string[], departmentId: string | null) =>
  logFailure('Error bulk updating category departments:', () => assign('pos_categories', ids, departmentId))

export const bulkUpdateTeamMemberDepartment = (ids: readonly string[], departmentId: string | null) =>
  logFailure('Error bulk updating team member departments:', () => assign('team_members', ids, departmentId))
