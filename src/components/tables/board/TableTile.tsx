import { StyleSheet, View } from 'react-native'

import { Label } from '@/components/ui/Label'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { RADIUS, SPACE } from '@/constants/layout'
import type { TableWithStatus } from '@/types/table'

import { Seats } from '../Seats'
import { lookOf, seatsWord } from '../table-rules'
import { StatusDot } from './StatusDot'
import { useOpenSum } from './useOpenSum'

export function TableTile({ table, onPress }: { table: TableWithStatus; onPress: () => void }) {
  const { name, seats, shape } = table
  const { label, color, tint, tone } = lookOf(table.status)
  const sum = useOpenSum(table)
  const isRound = shape === 'round'

  return (
    <PressableOpacity
      variant="active"
      accessibilityLabel={[name, `${seats} ${seatsWord(seats)}`, label, sum].filter(Boolean).join(', ')}
      onPress={onPress}
      style={[styles.tile, { borderColor: color }, isRound && styles.round]}
    >
      <View style={[styles.badge, { backgroundColor: tint }, isRound && styles.badgeInCircle]}>
        <StatusDot color={color} />
      </View>
      <Label kind="strong" numberOfLines={1} style={styles.name}>
        {name}
      </Label>
      <Seats count={seats} />
      <Label kind="overline" tone={tone} figure center>
        {sum ?? label}
      </Label>
    </PressableOpacity>
  )
}

const styles = StyleSheet.create({
  tile: {
    aspectRatio: 1,
    alignItems: 'center',
    justifyContent: 'center',
    marginHorizontal: SPACE.xs,
    paddingHorizontal: SPACE.xs,
    paddingTop: SPACE.sm,
    borderWidth: 2,
    borderRadius: RADIUS.lg,
  },
  round: { borderRadius: RADIUS.round },
  badge: {
    position: 'absolute',
    top: SPACE.sm,
    right: SPACE.sm,
    padding: SPACE.xs,
    borderRadius: RADIUS.round,
  },
  badgeInCircle: { top: '10%', right: '22%' },
  name: { maxWidth: '90%' },
})
