import { fireEvent, screen } from '@testing-library/react-native'

/**
 * Types a code as a scanner does: into the field that has the focus, over a number that is selected there, and ends
 * with Enter if `isEnded`. The clock stands still meanwhile, so that a busy machine does not make it as slow as a
 * person.
 */
export function scanInto(label: string, code: string, isEnded = true): void {
  const textOf = (): string => screen.getByLabelText(label).props.value
  const isSelected = /^\d+$/.test(textOf())
  const clock = jest.spyOn(Date, 'now').mockReturnValue(Date.now())
  for (const [index, key] of [...code].entries())
    fireEvent.changeText(screen.getByLabelText(label), index === 0 && isSelected ? key : textOf() + key)
  if (isEnded) fireEvent(screen.getByLabelText(label), 'submitEditing', { nativeEvent: { text: textOf() } })
  clock.mockRestore()
}
