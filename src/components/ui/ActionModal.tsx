import Ionicons from '@expo/vector-icons/Ionicons'
import { StyleSheet, View } from 'react-native'

import { Backdrop } from '@/components/ui/Backdrop'
import type { GlyphName } from '@/components/ui/glyph'
import { ModalLayer } from '@/components/ui/ModalLayer'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'

export interface Action {
  id: string
  title: string
  icon: GlyphName
  color?: string
  onPress: () => void
}

interface ActionModalProps {
  visible: boolean
  onClose: () => void
  actions: Action[]
  /** Only read out. */
  title: string
}

/** A short list of things to do, in the middle of a dimmed screen. */
export function ActionModal({ visible, onClose, actions, title }: ActionModalProps) {
  const { text, modalSurface, modalBackdrop, borderColor } = usePalette()
  return (
    <ModalLayer visible={visible} onRequestClose={onClose} label={title}>
      <Backdrop color={modalBackdrop} onPress={onClose} />
      <View style={styles.room}>
        <View accessibilityViewIsModal style={[styles.card, { backgroundColor: modalSurface }]}>
          {actions.map(({ id, title: label, icon, color = text, onPress }, index) => (
            <PressableOpacity
              key={id}
              variant="active"
              accessibilityLabel={label}
              onPress={() => {
                onPress()
                onClose()
              }}
              style={[styles.action, index > 0 && { borderTopWidth: StyleSheet.hairlineWidth, borderColor }]}
            >
              <Ionicons name={icon} size={22} color={color} />
              <ThemedText style={[styles.label, { color }]}>{label}</ThemedText>
            </PressableOpacity>
          ))}
        </View>
      </View>
    </ModalLayer>
  )
}

const styles = StyleSheet.create({
  room: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 24, pointerEvents: 'box-none' },
  card: { width: '100%', maxWidth: 360, borderRadius: 16, borderCurve: 'continuous', overflow: 'hidden' },
  action: { minHeight: 56, flexDirection: 'row', alignItems: 'center', gap: 14, paddingHorizontal: 20 },
  label: { fontSize: 16, lineHeight: 22, fontFamily: Fonts.bold },
})
