import type { ReactNode } from 'react'
import { StyleSheet, type StyleProp, type ViewStyle } from 'react-native'

import type { GlyphName } from '@/components/ui/glyph'
import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { RADIUS, SPACE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

export interface FieldProps {
  label?: string
  /** Draws the mark; the rule is the form's. */
  required?: boolean
  hint?: string
  error?: string
  /** Shares its row's width with its neighbours. */
  fill?: boolean
}

/** The label above a control, and its hint or error below. */
export function Field({
  label,
  required,
  hint,
  error,
  fill,
  children,
}: FieldProps & { children: ReactNode }) {
  return (
    <Column gap="xs" fill={fill} style={fill && styles.top}>
      {label ? (
        <Label kind="strong">
          {label}
          {required && <Label tone="danger"> *</Label>}
        </Label>
      ) : null}
      {children}
      {error || hint ? (
        <Label kind="caption" tone={error ? 'danger' : 'muted'} role={error ? 'alert' : undefined}>
          {error || hint}
        </Label>
      ) : null}
    </Column>
  )
}

/** The outline that all inputs share. */
export function useFieldBox(state?: 'focused' | 'invalid'): StyleProp<ViewStyle> {
  const { primary, danger, outline, inputBackground } = usePalette()
  const borderColor = state ? { focused: primary, invalid: danger }[state] : outline
  return [styles.box, { borderColor, backgroundColor: inputBackground }]
}

interface PressFieldProps extends FieldProps {
  /** What is chosen. */
  text?: string | null
  placeholder?: string
  /** Before the text: a flag. */
  leading?: ReactNode
  icon?: GlyphName
  /** A word in place of the icon: "Change". */
  action?: string
  disabled?: boolean
  onPress: () => void
}

/** Looks like an input, and opens a picker. */
export function PressField({
  text,
  placeholder = 'Select',
  leading,
  icon = 'chevron-down',
  action,
  disabled,
  onPress,
  ...field
}: PressFieldProps) {
  const box = useFieldBox(field.error ? 'invalid' : undefined)
  return (
    <Field {...field}>
      <PressableOpacity
        accessibilityLabel={[field.label, text || placeholder].filter(Boolean).join(', ')}
        disabled={disabled}
        onPress={onPress}
        style={[box, styles.pressable, disabled && styles.disabled]}
      >
        {leading}
        <Label fill numberOfLines={1} tone={text ? 'plain' : 'muted'}>
          {text || placeholder}
        </Label>
        {action ? (
          <Label kind="strong" tone="primary">
            {action}
          </Label>
        ) : (
          <Icon name={icon} size={18} tone="muted" />
        )}
      </PressableOpacity>
    </Field>
  )
}

const styles = StyleSheet.create({
  top: { alignSelf: 'flex-start' },
  box: { minHeight: 48, flexDirection: 'row', alignItems: 'center', borderWidth: 1, borderRadius: RADIUS.md },
  pressable: { gap: SPACE.sm, paddingHorizontal: SPACE.md },
  disabled: { opacity: 0.5 },
})
