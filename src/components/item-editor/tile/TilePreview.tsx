/*
 * Shows how a tile will look: the picture if there is one, otherwise the label on the chosen
 * colour.
 */
import { Image, StyleSheet, View } from 'react-native'

import { Label } from '@/components/ui/Label'
import { RADIUS, SPACE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'
import { inkOn } from '@/utils/contrast'

interface TilePreviewProps {
  imageUri: string | null
  color: string | null
  label: string
}

export function TilePreview({ imageUri, color, label }: TilePreviewProps) {
  const { modalMutedSurface } = usePalette()
  // A picture hides both colour and label. An empty address counts as none.
  if (imageUri)
    return <Image accessibilityLabel="Tile image" source={{ uri: imageUri }} style={styles.disc} />
  // On a chosen colour the text takes its tone from `inkOn`; without a colour, surface and text
  // are both muted. An empty label reads "New Item".
  return (
    <View style={[styles.disc, styles.lettered, { backgroundColor: color || modalMutedSurface }]}>
      <Label kind="strong" tone={color ? inkOn(color) : 'muted'} center numberOfLines={3}>
        {label || 'New Item'}
      </Label>
    </View>
  )
}

const styles = StyleSheet.create({
  disc: { width: 112, height: 112, borderRadius: RADIUS.round, alignSelf: 'center' },
  lettered: { justifyContent: 'center', padding: SPACE.md },
})
