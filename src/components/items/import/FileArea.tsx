import { StyleSheet } from 'react-native'

import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { RADIUS, SPACE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

export function FileArea({ name, onPick }: { name?: string; onPick: () => unknown }) {
  const { outline } = usePalette()
  return (
    <PressableOpacity onPress={() => void onPick()} style={[styles.area, { borderColor: outline }]}>
      {name ? (
        <>
          <Icon name="checkmark-circle" size={36} tone="success" />
          <Label kind="strong" center numberOfLines={2}>
            {name}
          </Label>
        </>
      ) : (
        <>
          <Icon name="cloud-upload-outline" size={36} tone="muted" />
          <Label>
            Tap to{' '}
            <Label kind="strong" tone="primary">
              browse file
            </Label>
          </Label>
          <Label kind="caption" tone="muted">
            Supports CSV and Excel files
          </Label>
        </>
      )}
    </PressableOpacity>
  )
}

const styles = StyleSheet.create({
  area: {
    minHeight: 140,
    alignItems: 'center',
    justifyContent: 'center',
    gap: SPACE.xs,
    padding: SPACE.lg,
    borderWidth: 2,
    borderStyle: 'dashed',
    borderRadius: RADIUS.md,
  },
})
