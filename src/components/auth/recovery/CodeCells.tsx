/*
 * Shows a code as one input per cell and moves the focus between them. The parent owns the cells:
 * a change goes through `enterCode`, the new cells go up to `onChange`, and the focus follows the
 * index that came back. Refs reach the inputs, and state remembers which one is highlighted.
 */
import { useRef, useState } from 'react'
import { StyleSheet } from 'react-native'

import { TextInput } from '@/components/ui/form/TextInput'
import { Row } from '@/components/ui/layout'
import { BRAND_ACCENT } from '@/constants/Colors'
import { Fonts } from '@/constants/Fonts'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { usePalette } from '@/hooks/theme/usePalette'

import { enterCode } from './code'

interface CodeCellsProps {
  cells: string[]
  onChange: (cells: string[]) => void
  onSubmit: () => void
}

export function CodeCells({ cells, onChange, onSubmit }: CodeCellsProps) {
  const { text: color, placeholderColor } = usePalette()
  const isTablet = useIsTablet()
  const inputs = useRef<(TextInput | null)[]>([])
  // A blur clears this only if its own cell is still the current one. If cell 2 reports its blur
  // after cell 3 took the focus, 3 stays highlighted.
  const [focused, setFocused] = useState<number | null>(null)

  const enter = (index: number, text: string) => {
    const entered = enterCode(cells, index, text)
    onChange(entered.cells)
    // The same index means that the focus stays; an index without an input does nothing.
    if (entered.next !== index) inputs.current[entered.next]?.focus()
  }

  return (
    <Row between gap="sm">
      {cells.map((cell, index) => (
        <TextInput
          key={index}
          ref={(input) => void (inputs.current[index] = input)}
          accessibilityLabel={`Digit ${index + 1}`}
          value={cell}
          autoFocus={index === 0}
          selectTextOnFocus
          keyboardType="number-pad"
          autoComplete="one-time-code"
          onChangeText={(text) => enter(index, text)}
          onKeyPress={(event) => {
            // In a filled cell, Backspace is left to the input, which deletes the digit. Only an
            // empty cell steps back.
            if (event.nativeEvent.key !== 'Backspace' || cell) return
            // Otherwise a browser also deletes the digit in the previous cell.
            event.preventDefault()
            // In the first cell the index is -1, where there is no input, so the focus stays.
            inputs.current[index - 1]?.focus()
          }}
          onFocus={() => setFocused(index)}
          onBlur={() => setFocused((current) => (current === index ? null : current))}
          onSubmitEditing={onSubmit}
          style={[
            styles.cell,
            isTablet && styles.large,
            { color, borderBottomColor: cell ? color : placeholderColor },
            focused === index && styles.focused,
          ]}
        />
      ))}
    </Row>
  )
}

/**
 * `focused` is applied last in the cell's style list, so its thicker accent line wins over the
 * colour that depends on the cell's content.
 */
const styles = StyleSheet.create({
  cell: {
    flex: 1,
    minWidth: 0,
    maxWidth: 46,
    height: 50,
    padding: 0,
    borderBottomWidth: 2,
    fontFamily: Fonts.bold,
    fontSize: 20,
    textAlign: 'center',
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  large: { maxWidth: 56, height: 60, fontSize: 24 },
  focused: { borderBottomWidth: 3, borderBottomColor: BRAND_ACCENT },
})
