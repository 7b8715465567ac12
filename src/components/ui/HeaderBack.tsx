import Ionicons from '@expo/vector-icons/Ionicons'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { usePalette } from '@/hooks/theme/usePalette'
import { handleBack } from '@/services/domain/app-functions'

export function HeaderBack() {
  const { text } = usePalette()
  return (
    <PressableOpacity accessibilityLabel="Go back" hitSlop={10} onPress={handleBack}>
      <Ionicons name="chevron-back" size={24} color={text} />
    </PressableOpacity>
  )
}
