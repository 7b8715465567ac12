import { Image, StyleSheet, Text, View } from 'react-native'

import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'
import { inkOn } from '@/utils/contrast'

import { initialsOf } from './item-offer'
import { ItemButton, type ShownItem } from './ItemButton'
import { sideRoom } from './side-room'

export function ItemLine({ isTablet, ...shown }: ShownItem & { isTablet: boolean }) {
  const palette = usePalette()
  const { text, borderColor } = palette
  const { name, image_url, tile_color } = shown.item
  const size = isTablet ? 44 : 38
  return (
    <ItemButton {...shown} style={[styles.line, { borderColor, paddingHorizontal: sideRoom(isTablet) }]}>
      <View
        style={[
          styles.thumbnail,
          { width: size, height: size },
          tile_color && { backgroundColor: tile_color },
        ]}
      >
        <Text style={[styles.initials, { color: tile_color ? palette[inkOn(tile_color)] : text }]}>
          {initialsOf(name)}
        </Text>
        {image_url ? (
          <Image key={image_url} source={{ uri: image_url }} style={StyleSheet.absoluteFill} />
        ) : null}
      </View>
      {/* On a phone, one line would end before what tells two sizes of a thing apart. */}
      <Text numberOfLines={2} style={[styles.name, { color: text }, shown.isSoldOut && styles.struck]}>
        {name}
      </Text>
      <Text style={[styles.price, { color: text }]}>{shown.price}</Text>
    </ItemButton>
  )
}

const styles = StyleSheet.create({
  line: {
    minHeight: 60,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  thumbnail: { alignItems: 'center', justifyContent: 'center', borderRadius: 8, overflow: 'hidden' },
  initials: { fontSize: 14, fontFamily: Fonts.bold },
  name: { flex: 1, minWidth: 0, fontSize: 16, lineHeight: 21, fontFamily: Fonts.regular },
  struck: { textDecorationLine: 'line-through' },
  price: { fontSize: 15, fontFamily: Fonts.bold, fontVariant: ['tabular-nums'] },
})
