import { StyleSheet, View } from 'react-native'
import { DialogButton, DialogCard, type DialogCardProps } from '@/components/ui/DialogCard'
import { ThemedText } from '@/components/ui/ThemedText'
import { BRAND_ACCENT } from '@/constants/Colors'
import { Fonts } from '@/constants/Fonts'
import { RADIUS } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

interface ConfirmationDialogProps extends Pick<DialogCardProps, 'icon' | 'closesAtTap'> {
  visible: boolean
  title: string
  description: string
  highlightedText?: string
  cancelText?: string
  confirmText?: string
  onCancel: () => void
  onConfirm: () => void
  cancelButtonStyle?: 'default' | 'destructive'
  confirmButtonStyle?: 'primary' | 'destructive' | 'default'
}

/** Never hides itself: the caller does, in its handlers. */
export function ConfirmationDialog({
  visible,
  title,
  description,
  highlightedText,
  cancelText = 'Cancel',
  confirmText = 'Confirm',
  onCancel,
  onConfirm,
  cancelButtonStyle = 'default',
  confirmButtonStyle = 'primary',
  ...card
}: ConfirmationDialogProps) {
  const { borderColor, primaryText } = usePalette()
  return (
    <DialogCard {...card} visible={visible} title={title} description={description} onBack={onCancel}>
      {highlightedText ? (
        <View style={styles.highlight}>
          <ThemedText style={[styles.highlightText, { color: primaryText }]}>{highlightedText}</ThemedText>
        </View>
      ) : null}
      <View style={styles.buttons}>
        <DialogButton
          text={cancelText}
          look={cancelButtonStyle}
          borderColor={borderColor}
          onPress={onCancel}
        />
        <DialogButton text={confirmText} look={confirmButtonStyle} onPress={onConfirm} />
      </View>
    </DialogCard>
  )
}

const styles = StyleSheet.create({
  highlight: {
    alignSelf: 'center',
    marginBottom: 20,
    paddingVertical: 6,
    paddingHorizontal: 12,
    borderRadius: RADIUS.lg,
    backgroundColor: `${BRAND_ACCENT}15`,
  },
  highlightText: { fontSize: 16, fontFamily: Fonts.bold, textAlign: 'center' },
  buttons: { flexDirection: 'row', gap: 10 },
})
