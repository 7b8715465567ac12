import { useBackAction } from '@/hooks/useBackAction'
import { useIsInFront } from '@/hooks/useIsInFront'

/** Back does this while the screen is in front. Of several, the one mounted last is asked. */
export function TakeBack({ onBack }: { onBack: () => void }) {
  useBackAction(onBack, useIsInFront())
  return null
}
