import X from 'lucide-react-native/icons/x'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ICON_SIZE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'
import { handleBack } from '@/services/domain/app-functions'

export function HeaderClose() {
  const { text } = usePalette()
  return (
    <PressableOpacity accessibilityLabel="Close" hitSlop={10} onPress={handleBack}>
      <X size={ICON_SIZE.sm} color={text} />
    </PressableOpacity>
  )
}
