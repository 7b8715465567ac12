import { fireEvent, render, screen } from '@testing-library/react-native'
import { Text } from 'react-native'
import { AnimatedBorderButton } from './spare/AnimatedBorderButton'
import { Button } from './Button'
import { RadioButton } from './spare/RadioButton'
import { ShinyButton } from './spare/ShinyButton'

const onPress = jest.fn()
beforeEach(() => jest.clearAllMocks())
const label = <Text>Save</Text>

test.each([
  { why: 'ready', button: <Button onPress={onPress}>{label}</Button>, presses: 1, opacity: undefined },
  {
    why: 'busy: not dimmed',
    button: (
      <Button onPress={onPress} loading>
        {label}
      </Button>
    ),
    presses: 0,
    opacity: undefined,
  },
  {
    why: 'disabled',
    button: (
      <Button onPress={onPress} disabled>
        {label}
      </Button>
    ),
    presses: 0,
    opacity: 0.5,
  },
  { why: 'shiny', button: <ShinyButton title="Save" onPress={onPress} />, presses: 1, opacity: undefined },
  {
    why: 'shiny and busy',
    button: <ShinyButton title="Save" onPress={onPress} loading />,
    presses: 0,
    opacity: 0.95,
  },
  {
    why: 'a running border lets presses through while busy',
    button: <AnimatedBorderButton onPress={onPress} loading />,
    presses: 1,
    opacity: undefined,
  },
])('a button that is $why', ({ button, presses, opacity }) => {
  render(button)
  fireEvent.press(screen.getByRole('button'))
  expect(onPress).toHaveBeenCalledTimes(presses)
  expect(screen.getByRole('button')).toHaveStyle({ opacity })
})

test('a busy button shows its spinner alone', () => {
  render(
    <Button onPress={onPress} loading icon={<Text>Icon</Text>}>
      {label}
    </Button>,
  )
  expect(screen.getByRole('progressbar', { name: 'Loading' })).toBeTruthy()
  expect(screen.queryByText(/Save|Icon/)).toBeNull()
})

test('a choice tells whether it is chosen', () => {
  render(<RadioButton label="Too expensive" selected onSelect={onPress} />)
  const radio = screen.getByRole('radio', { name: 'Too expensive', checked: true, selected: true })
  fireEvent.press(radio)
  expect(onPress).toHaveBeenCalledTimes(1)
})
