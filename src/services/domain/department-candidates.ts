import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { readAll, requireUserId } from '@/services/domain/shared/backend-reads'
import { toFilters } from '@/services/domain/shared/scope'
import { teamService } from '@/services/domain/team-service'
import { supabase } from '@/services/platform/supabase'
import type { CatalogItem, Category } from '@/types/catalog'
import type { TeamMember } from '@/types/team'
import { logFailure } from '@/utils/errors'

// What can be added to a department: all of the current location that is not in it, also from other departments

export type ItemCandidate = Pick<
  CatalogItem,
  'id' | 'name' | 'description' | 'price' | 'image_url' | 'tile_color' | 'category'
>

const ownActiveRows = async () =>
  toFilters({ userId: await requireUserId(), locationId: getCurrentLocationId() })

const outside = <Row extends { department_id?: string | null }>(departmentId: string, rows: Row[]) =>
  rows.filter(({ department_id }) => department_id !== departmentId)

export const listItemCandidates = (departmentId: string): Promise<ItemCandidate[]> =>
  logFailure('Error loading items to assign:', async () => {
    const filters = await ownActiveRows()
    const items = await readAll(() =>
      supabase
        .from('pos_items')
        .select(
          'id, name, description, price, image_url, tile_color, department_id, category:pos_categories(name)',
        )
        .match(filters)
        .order('name'),
    )
    return outside(departmentId, items)
  })

export const listCategoryCandidates = (departmentId: string): Promise<Category[]> =>
  logFailure('Error loading categories to assign:', async () => {
    const filters = await ownActiveRows()
    const categories = await readAll(() =>
      supabase.from('pos_categories').select('*').match(filters).order('name'),
    )
    return outside(departmentId, categories)
  })

export const listTeamMemberCandidates = async (departmentId: string): Promise<TeamMember[]> =>
  outside(departmentId, await teamService.getTeamMembers())
