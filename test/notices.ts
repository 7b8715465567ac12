import { act, screen, waitFor, within } from '@testing-library/react-native'
import { Alert, type AlertButton } from 'react-native'
import { toast, Toaster } from 'sonner-native'

interface OpenAlert {
  title: string
  message?: string
  buttons: AlertButton[]
}

let open: OpenAlert[] = []

// The system draws these itself, outside the app's views.
Alert.alert = (title, message, buttons) => {
  open.push({ title, message, buttons: buttons?.length ? buttons : [{ text: 'OK' }] })
}

afterEach(() => {
  open = []
  toast.dismiss()
})

/** The texts of the toasts on the screen now. To wait for one: `await screen.findByText(…)`. */
export const toasts = (): string[] =>
  within(screen.UNSAFE_getByType(Toaster))
    .queryAllByText(/./)
    .map(({ props }) => props.children)

/** The alerts that wait for an answer, the oldest first. */
export const alerts = () => open.map(({ title, message }) => ({ title, message }))

/** Waits for an alert, presses this button of it and gives what it said. */
export async function answerAlert(text = 'OK') {
  await waitFor(() => expect(open).not.toHaveLength(0))
  const { title, message, buttons } = open.shift()!
  expect(buttons.map((button) => button.text)).toContain(text)
  await act(async () => void buttons.find((button) => button.text === text)!.onPress?.())
  return { title, message }
}
