import { act, fireEvent, screen, within } from '@testing-library/react-native'
import { Modal } from 'react-native'

// For a sheet that lies over a form with controls of the same names

const topSheet = () =>
  within(
    screen
      .UNSAFE_getAllByType(Modal)
      .filter(({ props }) => props.visible)
      .at(-1)!,
  )

export const pressOnTop = (name: string) =>
  act(async () => void fireEvent.press(topSheet().getByRole('button', { name })))

export const fillOnTop = (label: string, text: string) =>
  act(async () => void fireEvent.changeText(topSheet().getByLabelText(label), text))
