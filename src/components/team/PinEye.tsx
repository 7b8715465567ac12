import { IconButton } from '@/components/ui/IconButton'

interface PinEyeProps {
  isOpen: boolean
  onToggle: () => void
}

/** Beside a PIN, which is shown as dots until this is pressed: others look at the register, too. */
export const PinEye = ({ isOpen, onToggle }: PinEyeProps) => (
  <IconButton
    bare
    icon={isOpen ? 'eye-off-outline' : 'eye-outline'}
    label={isOpen ? 'Hide PIN' : 'Show PIN'}
    onPress={onToggle}
  />
)
