import { format } from 'date-fns/format'

import { Button } from '@/components/ui/Button'
import { Notice } from '@/components/ui/Notice'

interface AskAgainProps {
  /** Epoch milliseconds. Null while the phone is not asked yet. */
  askedAt: number | null
  onAsk: () => void
}

/** Phones lock, and their questions vanish unseen. */
export function AskAgain({ askedAt, onAsk }: AskAgainProps) {
  if (askedAt === null) return null
  return (
    <Notice text={`The phone was asked at ${format(askedAt, 'HH:mm')}.`}>
      <Button compact variant="text" label="Ask again" onPress={onAsk} />
    </Notice>
  )
}
