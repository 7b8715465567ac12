/*
 * Turns a department's details and a search text into the flat lines of its list. The search
 * narrows items and team members, while the categories are listed whatever it says.
 */
import type { DepartmentDetails } from '@/services/domain/department-service'
import type { CatalogItem, Category } from '@/types/catalog'
import type { TeamMember } from '@/types/team'
import { filterItemsBySearchQuery } from '@/utils/item-search'

export type SectionName = 'items' | 'teamMembers' | 'categories'

/**
 * The id serves as the row's key in the list, so headings and empty notes need one too: "items"
 * for the heading and "no items" for the note.
 */
export type Line = { id: string } & (
  | { type: 'heading'; section: SectionName; count: number }
  | { type: 'empty'; section: SectionName }
  | { type: 'item'; item: CatalogItem }
  | { type: 'member'; member: TeamMember }
  | { type: 'category'; category: Category }
)

/**
 * The count is taken from the lines passed in, after any search. No lines still give two, a
 * heading with 0 and the note.
 */
const headed = (section: SectionName, lines: Line[]): Line[] => [
  { id: section, type: 'heading', section, count: lines.length },
  ...(lines.length > 0 ? lines : [{ id: `no ${section}`, type: 'empty', section } as const]),
]

/**
 * A blank search lets everyone through. A missing name counts as no match.
 */
const isNamed = ({ preferred_name, last_name }: TeamMember, search: string) =>
  !search.trim() ||
  [preferred_name, last_name].some((name) => name?.toLowerCase().includes(search.toLowerCase()))

/** The three sections as one list, so that of thousands of items only the visible ones are drawn. */
export const listLines = ({ items, teamMembers, categories }: DepartmentDetails, search: string): Line[] => [
  ...headed(
    'items',
    filterItemsBySearchQuery(items, search).map((item) => ({ id: item.id, type: 'item', item })),
  ),
  ...headed(
    'teamMembers',
    teamMembers
      .filter((member) => isNamed(member, search))
      .map((member) => ({ id: member.id, type: 'member', member })),
  ),
  ...headed(
    'categories',
    categories.map((category) => ({ id: category.id, type: 'category', category })),
  ),
]
