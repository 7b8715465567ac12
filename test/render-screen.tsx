import { act, fireEvent, render, screen, waitFor } from '@testing-library/react-native'
import { ExpoRoot, router, Slot, usePathname } from 'expo-router'
// Not `expo-router/testing-library`: it brings a stand-in for Reanimated that lacks what the toasts need.
import { inMemoryContext } from 'expo-router/internal/testing'
import type { ReactElement } from 'react'
import { Dimensions } from 'react-native'
import { createStore, useStore } from 'zustand'

import { POSProvider } from '@/components/sale/POSProvider'
import { AppProviders } from '@/components/startup/AppProviders'
import { useAuth } from '@/hooks/useAuth'
import { POSCartContext } from '@/hooks/usePOSCart'
import { cartOfRun } from '@/services/domain/cart/cart-of-run'
import { createCart } from '@/services/domain/cart/cart-store'
import { queryClient } from '@/services/platform/query-client'

import './notices'

export const PHONE = { width: 390, height: 844 }
export const TABLET = { width: 1180, height: 820 }

export const resize = (size: typeof PHONE) =>
  act(() => Dimensions.set({ window: { ...size, scale: 1, fontScale: 1 } }))

// A failed read is still repeated, but no test waits seconds for it.
const { queries, ...others } = queryClient.getDefaultOptions()
queryClient.setDefaultOptions({ ...others, queries: { ...queries, retryDelay: 0 } })

const realRouter = { ...router }
afterEach(() => void Object.assign(router, realRouter))
afterAll(() => queryClient.clear())

interface RoutesOptions {
  url?: string
  size?: typeof PHONE
}

/** Routes by the names of their files, with the real router, beneath all providers of the app. */
export async function renderRoutes(
  routes: Record<string, () => ReactElement | null>,
  { url = '/', size = PHONE }: RoutesOptions = {},
) {
  const seen: { cart?: ReturnType<typeof createCart>; pathname?: string } = {}
  const note = (found: typeof seen) => void Object.assign(seen, found)

  function Started() {
    const pathname = usePathname()
    if (!useAuth().initialized) return null
    return (
      <POSProvider>
        <POSCartContext.Consumer>{(cart) => note({ cart: cart!, pathname })}</POSCartContext.Consumer>
        <Slot />
      </POSProvider>
    )
  }
  const _layout = () => (
    <AppProviders>
      <Started />
    </AppProviders>
  )

  resize(size)
  // As after a start of the app.
  Object.assign(cartOfRun, { cart: createCart(), userId: undefined, place: '' })
  render(<ExpoRoot context={inMemoryContext({ _layout, ...routes })} location={url} />)
  await waitFor(() => expect(seen.cart).toBeDefined())
  return { cart: seen.cart!, pathname: () => seen.pathname }
}

interface ScreenOptions extends Pick<RoutesOptions, 'size'> {
  /** What `useLocalSearchParams` gives. */
  params?: Record<string, string>
}

/** One screen or part of it, beneath all providers. It stays where it is: `router` only records where it would go. */
export async function renderScreen(element: ReactElement, { params, size }: ScreenOptions = {}) {
  const recorded = {
    push: jest.fn(),
    navigate: jest.fn(),
    replace: jest.fn(),
    back: jest.fn(),
    dismiss: jest.fn(),
    dismissTo: jest.fn(),
    dismissAll: jest.fn(),
    canGoBack: jest.fn(() => true),
    canDismiss: jest.fn(() => true),
  }
  Object.assign(router, recorded)

  const shown = createStore(() => ({ element }))
  const Screen = () => useStore(shown).element
  const url = params ? `/?${new URLSearchParams(params)}` : '/'
  const { cart } = await renderRoutes({ index: Screen }, { url, size })
  const rerender = (next: ReactElement) => act(() => shown.setState({ element: next }))
  return { router: recorded, cart, rerender }
}

/** Waits for the control, and until it has stopped spinning: a press before that would be lost. */
export async function press(name: string | RegExp, role = 'button'): Promise<void> {
  const control = await screen.findByRole(role, { name, busy: false })
  await act(async () => void fireEvent.press(control))
}

/** Both taps come before the screen is drawn again. */
export async function pressTwice(name: string | RegExp): Promise<void> {
  const control = await screen.findByRole('button', { name })
  await act(async () => {
    fireEvent.press(control)
    fireEvent.press(control)
  })
}

/** Waits for the field with this label and replaces its text. */
export async function fill(label: string | RegExp, text: string): Promise<void> {
  const field = await screen.findByLabelText(label)
  await act(async () => void fireEvent.changeText(field, text))
}
