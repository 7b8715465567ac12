import type { ComponentProps } from 'react'

import { Button } from '@/components/ui/Button'
import { RotatingLoader } from '@/components/ui/RotatingLoader'
import { usePalette } from '@/hooks/theme/usePalette'

/** A button that names its work while that runs, where a busy `Button` shows a spinner alone. */
export function WorkButton({ work, ...button }: ComponentProps<typeof Button> & { work: string | false }) {
  const { onPrimary } = usePalette()
  return (
    <Button
      {...button}
      {...(work && { label: work, icon: <RotatingLoader size={20} color={onPrimary} /> })}
    />
  )
}
