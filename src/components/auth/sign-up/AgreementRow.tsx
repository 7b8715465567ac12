/*
 * Shows the consent to the seller terms as one wide checkbox. The caller owns the state: the row
 * draws `isAgreed`, reports a press through `onToggle`, and changes only when it is given a new
 * value.
 */
import { StyleSheet } from 'react-native'

import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { Fonts } from '@/constants/Fonts'
import { SPACE, TOUCH_SIZE } from '@/constants/layout'

export function AgreementRow({ isAgreed, onToggle }: { isAgreed: boolean; onToggle: () => void }) {
  return (
    <PressableOpacity
      accessibilityRole="checkbox"
      aria-checked={isAgreed}
      variant="active"
      onPress={onToggle}
      style={styles.row}
    >
      <Icon name={isAgreed ? 'checkbox' : 'square-outline'} size={24} tone={isAgreed ? 'primary' : 'muted'} />
      <Label kind="caption" fill>
        {"I agree to Zolva's "}
        <Named text="Seller Agreement" />
        {' and '}
        <Named text="Privacy Policy" />.
      </Label>
    </PressableOpacity>
  )
}

/** It only looks like a link: a press anywhere on the row ticks the box. */
const Named = ({ text }: { text: string }) => (
  <Label kind="caption" tone="primary" style={styles.named}>
    {text}
  </Label>
)

/**
 * The minimum height keeps the row easy to hit when the text fits on one line, and lets it grow
 * when the text wraps.
 */
const styles = StyleSheet.create({
  named: { fontFamily: Fonts.semiBold, textDecorationLine: 'underline' },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: SPACE.sm,
    minHeight: TOUCH_SIZE,
    marginBottom: SPACE.lg,
  },
})
