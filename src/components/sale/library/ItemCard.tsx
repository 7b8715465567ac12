import { LinearGradient } from 'expo-linear-gradient'
import { Image, StyleSheet, Text } from 'react-native'

import { Fonts } from '@/constants/Fonts'
import { useThemeMode } from '@/store/app-state'

import { initialsOf } from './item-offer'
import { ItemButton, type ShownItem } from './ItemButton'

/** Darkens towards the bottom, so that white text is read on any picture. */
const SHADE = ['#16181d00', '#16181d26', '#16181d80', '#16181de0'] as const
const STOPS = [0, 0.4, 0.7, 1] as const
/** The same over plain grey: one layer less for most cards of most shops. */
const SHADED_GREY = {
  light: ['#d4d7dd', '#b4b8c1', '#6b6e77', '#282a31'],
  dark: ['#4f535c', '#454952', '#2c2e35', '#17191e'],
} as const
const INITIALS = { light: '#000000b0', dark: '#ffffffd9' }

export function ItemCard(shown: ShownItem) {
  const mode = useThemeMode()
  const { name, image_url } = shown.item
  return (
    <ItemButton {...shown} style={styles.card}>
      <LinearGradient colors={SHADED_GREY[mode]} locations={STOPS} style={StyleSheet.absoluteFill} />
      <Text style={[styles.initials, { color: INITIALS[mode] }]}>{initialsOf(name)}</Text>
      {image_url ? (
        <>
          {/* A recycled card would show the picture of the item before it until the new one has come. */}
          <Image key={image_url} source={{ uri: image_url }} style={StyleSheet.absoluteFill} />
          <LinearGradient colors={SHADE} locations={STOPS} style={StyleSheet.absoluteFill} />
        </>
      ) : null}
      {shown.isSoldOut && <Text style={styles.badge}>Sold Out</Text>}
      <Text numberOfLines={2} style={[styles.name, shown.isSoldOut && styles.struck]}>
        {name}
      </Text>
      <Text style={styles.price}>{shown.price}</Text>
    </ItemButton>
  )
}

const styles = StyleSheet.create({
  card: {
    height: 150,
    margin: 4,
    alignItems: 'flex-start',
    justifyContent: 'flex-end',
    gap: 5,
    padding: 10,
    borderRadius: 14,
    borderCurve: 'continuous',
    overflow: 'hidden',
  },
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
