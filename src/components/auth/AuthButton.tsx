/*
 * Draws a secondary Button with an icon, in the palette's background and border colours. These
 * come after the spread props, so they win over anything passed along in them.
 */
import { Button } from '@/components/ui/Button'
import type { GlyphName } from '@/components/ui/glyph'
import { usePalette } from '@/hooks/theme/usePalette'

interface AuthButtonProps {
  icon: GlyphName
  text: string
  onPress: () => void
  disabled?: boolean
  loading?: boolean
}

/** One of several ways to sign up. */
export function AuthButton({ text, ...rest }: AuthButtonProps) {
  const { background, borderColor } = usePalette()
  return (
    <Button
      label={text}
      variant="secondary"
      {...rest}
      bgColor={background}
      borderColor={borderColor}
      borderWidth={1}
    />
  )
}
