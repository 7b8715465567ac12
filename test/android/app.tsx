import path from 'node:path'
import { format } from 'node:util'

import { render } from '@testing-library/react-native'
import { ExpoRoot } from 'expo-router'
import { requireContext } from 'expo-router/internal/testing'

import { supabase } from '@/services/platform/supabase'
import type { Account } from '@test/backend'
import { fill, type PHONE, press, resize } from '@test/render-screen'

const CAUSED_BY_JEST = [
  // The app works on by itself between two presses.
  /not wrapped in act/,
  // Of the cart's swipeable rows. Jest loads the library's compiled files, where Babel does not recognise a gesture.
  /Some of the callbacks in the gesture are worklets/,
  // Jest compiles the register's screens while the cover waits for them: on a busy machine, for longer than it waits.
  /POS readiness timed out/,
]

// The idle socket would keep the run alive for most of a minute.
afterAll(() => supabase.realtime.disconnect())

export const routeFiles = requireContext(path.resolve('src/app'))

/** Gives a list that fills with the warnings and errors of the console from now on. */
export function collectWarnings(): string[] {
  const warnings: string[] = []
  for (const level of ['warn', 'error'] as const) {
    jest.spyOn(console, level).mockImplementation((...parts) => {
      const warning = format(...parts)
      if (!CAUSED_BY_JEST.some((known) => known.test(warning))) warnings.push(warning)
    })
  }
  jest.spyOn(console, 'log').mockImplementation()
  return warnings
}

export function startApp(size: typeof PHONE): void {
  resize(size)
  render(<ExpoRoot context={routeFiles} location="/" />)
}

export async function signIn({ email, password }: Account): Promise<void> {
  await press('Sign in')
  await fill('Email', email)
  await press('Next')
  await fill('Password', password)
  await press('Sign in')
}
