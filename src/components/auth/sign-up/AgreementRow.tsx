import { StyleSheet } from 'react-native'

import { WebsiteLink } from '@/components/auth/WebsiteLink'
import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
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
        {"I agree to Zolva's Seller Agreement and "}
        <WebsiteLink text="Privacy Policy" />.
      </Label>
    </PressableOpacity>
  )
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: SPACE.sm,
    minHeight: TOUCH_SIZE,
    marginBottom: SPACE.lg,
  },
})
