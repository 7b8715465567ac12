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

const routesFor = (session: object | null) => ({
  _layout: () => (
    <AuthContext value={{ session, isNewUser: false } as AuthContextValue}>
      <Landing />
    </AuthContext>
  ),
  '(auth)/_layout': () => <Slot />,
  '(auth)/hardware': () => <Text>Hardware</Text>,
  '(no-auth)/onboarding': () => <Text>Welcome</Text>,
  '(auth)/(tabs)/_layout': () => <Slot />,
  '(auth)/(tabs)/index': () => <Text>Register</Text>,
})

test('who is signed out is led out of the register each time that a link or "back" leads into it', async () => {
  render(<ExpoRoot context={inMemoryContext(routesFor(null))} location="/hardware" />)
  await screen.findByText('Welcome')
  act(() => router.push('/(auth)/hardware'))
  expect(screen.getByText('Hardware')).toBeTruthy()
  await screen.findByText('Welcome')
})

test('who is signed in is led back to the register each time that "back" leads to the signed-out screens', async () => {
  const routes = routesFor({ user: { id: 'owner' } })
  render(<ExpoRoot context={inMemoryContext(routes)} location="/onboarding" />)
  await screen.findByText('Register')
  act(() => router.push('/(no-auth)/onboarding'))
  expect(screen.getByText('Welcome')).toBeTruthy()
  await screen.findByText('Register')
})
