import { fireEvent, screen } from '@testing-library/react-native'

/** A scanner types into a focused field, whose number is selected, and ends with Enter. However busy the machine is. */
export function scanInto(label: string, code: string): void {
  const textOf = (): string => screen.getByLabelText(label).props.value
  const isSelected = /^\d+$/.test(textOf())
  const clock = jest.spyOn(Date, 'now').mockReturnValue(Date.now())
  for (const [index, key] of [...code].entries())
    fireEvent.changeText(screen.getByLabelText(label), index === 0 && isSelected ? key : textOf() + key)
  fireEvent(screen.getByLabelText(label), 'submitEditing', { nativeEvent: { text: textOf() } })
  clock.mockRestore()
}
