import { format } from 'date-fns/format'

import { Button } from '@/components/ui/Button'
import { Notice } from '@/components/ui/Notice'

interface AskAgainProps {
  /** Epoch milliseconds. Null while the phone is not asked yet. */
  askedAt: number | null
  onAsk: () => void
}

/** A phone may lock before its customer has seen the question. */
export function AskAgain({ askedAt, onAsk }: AskAgainProps) {
  if (askedAt === null) return null
  return (
    <Notice text={`The phone was asked at ${format(askedAt, 'HH:mm')}.`}>
      <Button compact variant="text" label="Ask again" onPress={onAsk} />
    </Notice>
  )
}
