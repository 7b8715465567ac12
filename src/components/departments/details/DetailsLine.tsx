/*
 * Draws a single line of a department's list, choosing its look by the line's type. Headings and
 * empty notes take their wording from SECTIONS and offer a button that reports the section to
 * onAssign. A pressed item goes to onEditItem, a pressed member leads to the member's own edit
 * screen, and a category can't be pressed.
 */
import { router } from 'expo-router'
import { StyleSheet } from 'react-native'

import { Button } from '@/components/ui/Button'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { Tile } from '@/components/ui/Tile'
import { SPACE } from '@/constants/layout'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import type { CatalogItem } from '@/types/catalog'

import { memberLook } from '../shared/looks'
import type { Line, SectionName } from './lines'

/**
 * The keys must match SectionName, as lines look their wording up by section. The heading's button
 * uses the shorter "Assign members", while the one in an empty section is built from the plural
 * and reads "Assign team members".
 */
const SECTIONS = {
  items: { title: 'Items', assign: 'Assign items', plural: 'items' },
  teamMembers: { title: 'Team Members', assign: 'Assign members', plural: 'team members' },
  categories: { title: 'Categories', assign: 'Assign categories', plural: 'categories' },
}

interface DetailsLineProps {
  line: Line
  onAssign: (section: SectionName) => void
  onEditItem: (item: CatalogItem) => void
}

export function DetailsLine({ line, onAssign, onEditItem }: DetailsLineProps) {
  const formatCurrency = useCurrencyFormatter()
  // Handles each type that Line allows. A type added there needs a case here too, or its lines
  // would draw nothing.
  switch (line.type) {
    case 'heading': {
      // The count is of the lines below the heading, after the search: if 3 of 40 items match, it
      // reads "Items (3)".
      const { title, assign } = SECTIONS[line.section]
      return (
        <Row style={styles.heading}>
          <Label accessibilityRole="header" kind="heading" fill>{`${title} (${line.count})`}</Label>
          <Button compact variant="text" label={assign} onPress={() => onAssign(line.section)} />
        </Row>
      )
    }
    case 'empty': {
      const { plural } = SECTIONS[line.section]
      return (
        <Column padding="lg" style={styles.empty}>
          <Label tone="muted" center>{`No ${plural} assigned to this department yet.`}</Label>
          <Button
            compact
            variant="secondary"
            label={`Assign ${plural}`}
            onPress={() => onAssign(line.section)}
          />
        </Column>
      )
    }
    // Hands over the whole item, so the editor can open without looking it up by id.
    case 'item':
      return (
        <SettingRow
          title={line.item.name}
          subtitle={line.item.category?.name || 'No category'}
          value={formatCurrency(line.item.price)}
          leading={<Tile of={line.item} />}
          onPress={() => onEditItem(line.item)}
        />
      )
    // This pushes a screen on top of the details, which are refreshed on the way back because the
    // member may have been changed there. The line's id is the member's id.
    case 'member':
      return (
        <SettingRow
          {...memberLook(line.member)}
          onPress={() =>
            router.push({ pathname: '/(auth)/(screens)/team-member-edit', params: { memberId: line.id } })
          }
        />
      )
    // Only the name and the colour go to the tile, and without onPress the row is for reading
    // only.
    case 'category': {
      const { name, description, tile_color } = line.category
      return <SettingRow title={name} subtitle={description} leading={<Tile of={{ name, tile_color }} />} />
    }
  }
}

const styles = StyleSheet.create({
  heading: { paddingTop: SPACE.md, paddingLeft: SPACE.lg, paddingRight: SPACE.xs },
  empty: { alignItems: 'center' },
})
