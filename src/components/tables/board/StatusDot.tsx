import { View } from 'react-native'

import { RADIUS } from '@/constants/layout'

export function StatusDot({ color }: { color: string }) {
  return <View style={{ width: 10, height: 10, borderRadius: RADIUS.round, backgroundColor: color }} />
}
