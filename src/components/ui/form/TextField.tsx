import { useState, type ReactNode, type Ref } from 'react'
import { StyleSheet, View, type TextInputProps } from 'react-native'

import { Label } from '@/components/ui/Label'
import { Fonts } from '@/constants/Fonts'
import { SPACE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

import { Field, type FieldProps, useFieldBox } from './Field'
import { useScannedField } from './ScanTarget'
import { TextInput } from './TextInput'

export interface TextFieldProps extends FieldProps, TextInputProps {
  /** Inside the outline: a currency's symbol, an icon, a bare icon button. */
  prefix?: ReactNode
  suffix?: ReactNode
  ref?: Ref<TextInput>
}

/** A text input outside a form; `FormField` ties it to one. */
export function TextField({
  label,
  required,
  hint,
  error,
  fill,
  prefix,
  suffix,
  style,
  onFocus,
  onBlur,
  ...input
}: TextFieldProps) {
  const { text, mutedText } = usePalette()
  const [isFocused, setFocused] = useState(false)
  const scanned = useScannedField(input)
  const box = useFieldBox(error ? 'invalid' : isFocused ? 'focused' : undefined)
  return (
    <Field label={label} required={required} hint={hint} error={error} fill={fill}>
      <View style={[box, input.editable === false && styles.disabled]}>
        {prefix ? (
          <View style={styles.prefix}>
            {typeof prefix === 'string' ? <Label tone="muted">{prefix}</Label> : prefix}
          </View>
        ) : null}
        <TextInput
          accessibilityLabel={label ?? input.placeholder}
          placeholderTextColor={mutedText}
          {...input}
          {...scanned}
          onFocus={(event) => {
            setFocused(true)
            onFocus?.(event)
          }}
          onBlur={(event) => {
            setFocused(false)
            onBlur?.(event)
          }}
          style={[styles.input, input.multiline && styles.lines, { color: text }, style]}
        />
        {typeof suffix === 'string' ? (
          <Label tone="muted" style={styles.suffix}>
            {suffix}
          </Label>
        ) : (
          suffix
        )}
      </View>
    </Field>
  )
}

const styles = StyleSheet.create({
  input: {
    flex: 1,
    minWidth: 0,
    minHeight: 46,
    paddingHorizontal: SPACE.md,
    fontSize: 16,
    fontFamily: Fonts.regular,
    // The box shows the focus.
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  lines: { minHeight: 96, paddingVertical: SPACE.md, textAlignVertical: 'top' },
  prefix: { paddingLeft: SPACE.md },
  suffix: { paddingRight: SPACE.md },
  disabled: { opacity: 0.6 },
})
