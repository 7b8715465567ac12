import { View } from 'react-native'

import { RADIUS, SPACE } from '@/constants/layout'

/** The dot of a legend. */
export function Swatch({ color }: { color: string }) {
  return (
    <View style={{ width: SPACE.md, height: SPACE.md, borderRadius: RADIUS.round, backgroundColor: color }} />
  )
}
