/*
 * Drives the two sign-in screens through a router, from the address to the password. The auth
 * context consists of mocks, so the tests decide when a sign-in fails, hangs or succeeds, and no
 * session is made.
 */
import { act, fireEvent, screen } from '@testing-library/react-native'
import { useLocalSearchParams } from 'expo-router'
import { renderRouter } from 'expo-router/testing-library'
import type { ReactNode } from 'react'

import { AuthContext, type AuthContextValue } from '@/hooks/useAuth'

import { SignInPasswordScreen } from './SignInPasswordScreen'
import { SignInScreen } from './SignInScreen'

const routes = {
  '(no-auth)/sign-in': () => <SignInScreen />,
  '(no-auth)/sign-in-password': function SignInPassword() {
    return <SignInPasswordScreen {...useLocalSearchParams<{ email: string }>()} />
  },
}

const auth = {
  signIn: jest.fn<Promise<void>, [string, string]>(),
  setIsNewUser: jest.fn(),
  createSessionFromUrl: jest.fn(),
}

function open(initialUrl: string) {
  renderRouter(routes, {
    initialUrl,
    // The cast hides that only three members exist: a screen that begins to use another one gets
    // undefined here.
    wrapper: ({ children }: { children: ReactNode }) => (
      <AuthContext value={auth as unknown as AuthContextValue}>{children}</AuthContext>
    ),
  })
}

/**
 * The async act lets work started by the press settle before the screen is read.
 */
const press = (name: string) => act(async () => fireEvent.press(screen.getByRole('button', { name })))
// The mocks are shared, and the call counts below rely on starting from zero.
beforeEach(() => jest.clearAllMocks())

test('an address is complained about once it is left, until it is right; then the password is next', async () => {
  open('/sign-in')
  const email = screen.getByLabelText('Email')
  expect(screen.getByRole('button', { name: 'Next' })).toBeDisabled()
  const complaint = () => screen.queryByText('Please enter a valid email address.')

  fireEvent.changeText(email, 'asha@')
  // Still being typed, so the unfinished address is not yet complained about.
  expect(complaint()).toBeNull()
  fireEvent(email, 'blur')
  expect(complaint()).toBeTruthy()
  await press('Next')
  expect(screen.queryByText('Welcome back')).toBeNull()
  fireEvent.changeText(email, 'asha+shop@example.com')
  expect(complaint()).toBeNull()
  await act(async () => fireEvent(email, 'submitEditing'))
  expect(screen.getByText('Welcome back')).toBeTruthy()
  // The plus has to survive the route: unencoded in a query, it would be read as a space.
  expect(screen.getByText('asha+shop@example.com')).toBeTruthy()
})

test('a failed sign-in is explained at the field and can be tried again', async () => {
  open('/sign-in-password?email=asha%40example.com')
  const field = screen.getByLabelText('Password')
  expect(field.props.secureTextEntry).toBe(true)
  // Spaces alone count as no password, but those around " secret " belong to it and are sent as
  // typed.
  fireEvent.changeText(field, '   ')
  await act(async () => fireEvent(field, 'submitEditing'))
  expect(auth.signIn).not.toHaveBeenCalled()

  auth.signIn.mockRejectedValueOnce(new Error('Too many requests'))
  fireEvent.changeText(field, ' secret ')
  await press('Sign in')
  expect(auth.signIn).toHaveBeenCalledWith('asha@example.com', ' secret ')
  expect(screen.getByText('An error occurred. Please try again.')).toBeTruthy()

  let finish = () => {}
  // Stays pending until `finish` is called, which keeps the screen busy while the second submit
  // arrives.
  auth.signIn.mockReturnValueOnce(new Promise((resolve) => (finish = resolve)))
  await act(async () => fireEvent(field, 'submitEditing'))
  await act(async () => fireEvent(field, 'submitEditing'))
  expect(screen.getByRole('button', { name: 'Sign in', busy: true })).toBeDisabled()
  // One call is the refused try and one the pending sign-in; the repeated submit adds none.
  expect(auth.signIn).toHaveBeenCalledTimes(2)
  expect(auth.setIsNewUser).toHaveBeenLastCalledWith(false)
  await act(async () => finish())
})

test('without a device or a web site for passkeys, their button says so', async () => {
  open('/sign-in')
  await press('Sign in with passkey')
  expect(screen.getByText(/^Passkeys need an Android device/)).toBeTruthy()
})
