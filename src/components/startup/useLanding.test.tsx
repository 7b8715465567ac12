import { act, render, screen } from '@testing-library/react-native'
import { ExpoRoot, router, Slot } from 'expo-router'
import { inMemoryContext } from 'expo-router/internal/testing'
import { Text } from 'react-native'

import '@test/render-screen'

import { AuthContext, type AuthContextValue } from '@/hooks/useAuth'

import { useLanding } from './useLanding'

function Landing() {
  useLanding(true)
  return <Slot />
}

const signedOut = { session: null, isNewUser: false } as AuthContextValue
const routes = {
  _layout: () => (
    <AuthContext value={signedOut}>
      <Landing />
    </AuthContext>
  ),
  '(auth)/_layout': () => <Slot />,
  '(auth)/hardware': () => <Text>Hardware</Text>,
  '(no-auth)/onboarding': () => <Text>Welcome</Text>,
}

test('who is signed out is led out of the register each time that a link or "back" leads into it', async () => {
  render(<ExpoRoot context={inMemoryContext(routes)} location="/hardware" />)
  await screen.findByText('Welcome')
  act(() => router.push('/(auth)/hardware'))
  expect(screen.getByText('Hardware')).toBeTruthy()
  await screen.findByText('Welcome')
})
