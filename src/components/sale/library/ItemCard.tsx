import { LinearGradient } from 'expo-linear-gradient'
import { Image, StyleSheet, Text } from 'react-native'

import { Fonts } from '@/constants/Fonts'
import { useThemeMode } from '@/store/app-state'

import { initialsOf } from './item-offer'
import { ItemButton, type ShownItem } from './ItemButton'

/** Dark enough from the name's first line on that white text is read on any picture. */
const SHADE = ['#16181d00', '#16181d2e', '#16181d99', '#16181de0'] as const
const STOPS = [0, 0.2, 0.47, 1] as const
const GREY = { light: '#d4d7dd', dark: '#4f535c' }
const INITIALS = { light: '#000000b0', dark: '#ffffffd9' }

export function ItemCard(shown: ShownItem) {
  const mode = useThemeMode()
  const { name, image_url } = shown.item
  return (
    <ItemButton {...shown} style={[styles.card, { backgroundColor: GREY[mode] }]}>
      <Text style={[styles.initials, { color: INITIALS[mode] }]}>{initialsOf(name)}</Text>
      {/* A recycled card would show the picture of the item before it until the new one has come. */}
      {image_url ? (
        <Image key={image_url} source={{ uri: image_url }} style={StyleSheet.absoluteFill} />
      ) : null}
      {shown.isSoldOut && <Text style={styles.badge}>Sold Out</Text>}
      <LinearGradient colors={SHADE} locations={STOPS} style={styles.texts}>
        <Text numberOfLines={2} style={[styles.name, shown.isSoldOut && styles.struck]}>
          {name}
        </Text>
        <Text style={styles.price}>{shown.price}</Text>
      </LinearGradient>
    </ItemButton>
  )
}

const styles = StyleSheet.create({
  card: {
    height: 150,
    margin: 4,
    justifyContent: 'flex-end',
    borderRadius: 14,
    borderCurve: 'continuous',
    overflow: 'hidden',
  },
  texts: { alignItems: 'flex-start', gap: 5, padding: 10, paddingTop: 60 },
  initials: {
    position: 'absolute',
    top: 22,
    left: 0,
    right: 0,
    fontSize: 36,
    fontFamily: Fonts.black,
    textAlign: 'center',
  },
  badge: {
    position: 'absolute',
    top: 8,
    right: 8,
    paddingHorizontal: 8,
    paddingVertical: 4,
    borderRadius: 6,
    overflow: 'hidden',
    fontSize: 12,
    fontFamily: Fonts.bold,
    color: '#ffffff',
    backgroundColor: '#dc2626',
  },
  name: { maxWidth: '100%', fontSize: 16, fontFamily: Fonts.bold, color: '#ffffff' },
  struck: { textDecorationLine: 'line-through' },
  price: {
    maxWidth: '100%',
    paddingHorizontal: 8,
    paddingVertical: 3,
    borderRadius: 8,
    overflow: 'hidden',
    fontSize: 13,
    fontFamily: Fonts.bold,
    fontVariant: ['tabular-nums'],
    color: '#ffffff',
    backgroundColor: '#000000b0',
  },
})
