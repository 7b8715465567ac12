/*
 * Describes three sorts of record, items, categories and team members, in one common shape. Each
 * description holds the wording, the icon, the strings a row can be searched by and the props it
 * is drawn with. The item description comes from a hook, because its prices need the currency
 * formatter, while the other two are constants built once when the module loads.
 */
import { useMemo } from 'react'

import type { GlyphName } from '@/components/ui/glyph'
import { Label } from '@/components/ui/Label'
import { Row } from '@/components/ui/layout'
import type { SettingRowProps } from '@/components/ui/screen/SettingRow'
import { StatusBadge } from '@/components/ui/StatusBadge'
import { Tile } from '@/components/ui/Tile'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import type { ItemCandidate } from '@/services/domain/department-candidates'
import { isBusinessOwnerTeamMember } from '@/services/domain/team-owner'
import type { Category } from '@/types/catalog'
import type { TeamMember } from '@/types/team'
import { counted } from '@/utils/counted'

import { memberLook } from '../shared/looks'

/** How one sort of record is named, searched and drawn while it is assigned. */
export interface Kind<Candidate> {
  plural: string
  /** Follows "Assign 3". */
  onButton: string
  /** Follows "3 of 12". */
  selected: string
  icon: GlyphName
  noneSelected: string
  failure: string
  /** Left out where the write shows a toast of its own. */
  success?: (count: number, target: string) => string
  /**
   * Entries may be null or undefined, as for a missing description or an item without a category,
   * so whoever searches them has to pass over the gaps.
   */
  textsOf: (row: Candidate) => (string | null | undefined)[]
  lookOf: (row: Candidate) => Pick<SettingRowProps, 'title' | 'subtitle' | 'note' | 'leading'>
}

export function useItemKind(): Kind<ItemCandidate> {
  const formatCurrency = useCurrencyFormatter()
  // The object stays the same until the formatter changes, so memos and effects that depend on it
  // don't run again at each render.
  return useMemo(
    () => ({
      plural: 'items',
      onButton: 'items',
      selected: 'items selected',
      icon: 'basket-outline',
      noneSelected: 'No Items Selected: Please select at least one item to assign.',
      failure: 'Failed to assign items. Please try again.',
      success: (count, target) => `${counted(count, 'item')} assigned to ${target}.`,
      textsOf: ({ name, description, category }) => [name, description, category?.name],
      // With || an empty category name also reads "No category", not only a missing category.
      lookOf: (item) => ({
        title: item.name,
        subtitle: `${item.category?.name || 'No category'} • ${formatCurrency(item.price)}`,
        leading: <Tile of={item} />,
      }),
    }),
    [formatCurrency],
  )
}

/**
 * Has no success text, so code that handles any kind must check for one before calling it.
 */
export const CATEGORIES: Kind<Category> = {
  plural: 'categories',
  onButton: 'categories',
  selected: 'selected',
  icon: 'layers-outline',
  noneSelected: 'No Categories Selected: Please select at least one category.',
  failure: 'Failed to update categories. Please try again.',
  textsOf: ({ name, description }) => [name, description],
  lookOf: ({ name, description }) => ({ title: name, subtitle: description }),
}

export const TEAM_MEMBERS: Kind<TeamMember> = {
  plural: 'team members',
  onButton: 'members',
  selected: 'team members selected',
  icon: 'people-outline',
  noneSelected: 'No Team Members Selected: Please select at least one team member to assign.',
  failure: 'Failed to assign team members. Please try again.',
  success: (count, target) => `${counted(count, 'team member')} assigned to ${target}.`,
  textsOf: ({ preferred_name, last_name, email, job_role }) => [
    preferred_name,
    last_name,
    email,
    job_role?.name,
  ],
  // The note joins the title, subtitle and avatar from memberLook. The email is chosen with a
  // ternary because && would pass an empty string on as a child of the row, and React Native
  // doesn't allow bare text outside a text element.
  lookOf: (member) => ({
    ...memberLook(member),
    note: (
      <Row gap="sm" wrap>
        {isBusinessOwnerTeamMember(member) && <StatusBadge label="Owner" tone="primary" />}
        {member.email ? (
          <Label kind="caption" tone="muted" numberOfLines={1}>
            {member.email}
          </Label>
        ) : null}
      </Row>
    ),
  }),
}
