/*
 * Opens the app's routes one after another, on a phone and then on a tablet, and inspects each
 * once it has settled. Most are pushed by address from the sale screen and left again; the two
 * that need a payment are reached by making one. The list of warnings and the watch on requests
 * are set up once, before the first start, and serve both devices, so a warning at any step fails
 * the next check.
 */
import { act, screen, waitFor } from '@testing-library/react-native'
import { type Href, router } from 'expo-router'
import type { ReactTestInstance } from 'react-test-renderer'

import { type RoutePath, ROUTES, SALE_SCREEN } from '@/constants/routes'
import { queryClient } from '@/services/platform/query-client'
import { PHONE, press, TABLET } from '@test/render-screen'

import { collectWarnings, routeFiles, signIn, startApp } from './app'
import { foundSmallShop } from './small-shop'

const PROVIDERS = '/(auth)/(modals)/payment-provider-selection'
const SUCCESS = '/(auth)/(modals)/payment-success'

const isTab = (route: RoutePath) => route.startsWith(SALE_SCREEN)

/**
 * `Number` turns false into 0 and true into 1, so other screens come before tabs, and each group
 * keeps its order.
 */
const BY_ADDRESS = (Object.keys(ROUTES) as RoutePath[])
  // These two need a payment that is under way.
  .filter((route) => route !== PROVIDERS && route !== SUCCESS)
  // Tabs last: once opened they stay, and slow down every later step.
  .sort((one, other) => Number(isTab(one)) - Number(isTab(other)))

/**
 * Both `./(auth)/stock.tsx` and `./(auth)/stock/index.tsx` are cut to `./(auth)/stock`, which is
 * the route `/(auth)/stock` with a dot before it.
 */
function screenOf(route: RoutePath) {
  const file = routeFiles.keys().find((key) => key.replace(/(\/index)?\.tsx$/, '') === `.${route}`)
  return routeFiles(file!).default
}

/** Android's renderer refuses them; jest's does not. */
function listBareStrings(node: ReactTestInstance | string, isInText = false): string[] {
  if (typeof node === 'string') return isInText ? [] : [node]
  // Once inside a Text, everything deeper counts as inside: a string in a View is listed, but not
  // one in a View within a Text.
  const isText = isInText || ['Text', 'TextInput'].includes(node.type as string)
  return node.children.flatMap((child) => listBareStrings(child, isText))
}

/**
 * A progress bar that states a value shows real progress, and is not waited for.
 */
const isSpinner = ({ type, props }: ReactTestInstance) =>
  (type as string) === 'ActivityIndicator' || (props.accessibilityRole === 'progressbar' && !props.accessibilityValue)

function watchRequests() {
  const underWay = new Set<unknown[]>()
  const send = globalThis.fetch
  jest.spyOn(globalThis, 'fetch').mockImplementation((...request) => {
    underWay.add(request)
    return send(...request).finally(() => underWay.delete(request))
  })
  return () => [...underWay].map(([url]) => String(url))
}

/**
 * The place stands on both sides, so that a failure prints where it happened.
 */
const expectNone = (place: string, faults: string[]) => expect({ [place]: faults }).toEqual({ [place]: [] })

const go = (move: () => void) => act(async () => move())

test('every route opens on a phone and on a tablet, without a crash or a warning', async () => {
  // A crash is among them: React reports what an error boundary catches.
  const warnings = collectWarnings()
  const listRequests = watchRequests()
  const shop = await foundSmallShop()

  /** The route's own screen is drawn, has all its data, and was sound all the while. */
  async function inspect(route: RoutePath, device: string) {
    const place = `${route} on a ${device}`
    const bareStrings = new Set<string>()
    await waitFor(() => {
      // Gathered at every look, so a string that shows only while the screen loads is caught as
      // well. The set keeps one of each.
      for (const text of listBareStrings(screen.UNSAFE_root)) bareStrings.add(text)
      // A screen that has crashed would be waited for in vain.
      if (warnings.length > 0) return
      // Screens further down the stack can still be mounted; the last one found is the one just
      // opened.
      const opened = screen.UNSAFE_queryAllByType(screenOf(route)).at(-1)
      const waitsFor = {
        screen: !opened,
        spinners: opened?.findAll(isSpinner).length,
        reads: queryClient.isFetching(),
        requests: listRequests(),
      }
      expect({ [place]: waitsFor }).toEqual({ [place]: { screen: false, spinners: 0, reads: 0, requests: [] } })
    })
    // This also fails the test when the wait above has ended early because of a warning.
    expectNone(place, [...warnings, ...[...bareStrings].map((text) => `"${text}" stands outside a Text`)])
  }

  for (const [device, size] of Object.entries({ phone: PHONE, tablet: TABLET })) {
    startApp(size)
    // The second start finds the session of the first.
    if (size === PHONE) await signIn(shop)
    await press(/^Soda, /)
    await inspect(SALE_SCREEN, device)

    for (const route of BY_ADDRESS) {
      await go(() => router.push(shop.addressOf(route) as Href))
      await inspect(route, device)
      // A tab is left by switching to another tab; any other screen is taken off the stack, down
      // to the sale screen.
      await go(() => (isTab(route) ? router.navigate : router.dismissTo)(SALE_SCREEN))
      expectNone(`leaving ${route} on a ${device}`, warnings)
    }

    await go(() => router.push('/(auth)/(modals)/more-payment-methods'))
    await press('Lipa Namba / Till Number')
    await inspect(PROVIDERS, device)
    await press(/^Voda Lipa/)
    await press('Record Payment')
    await screen.findByText('Payment Successful')
    await inspect(SUCCESS, device)
    await press('New Sale')
    await inspect(SALE_SCREEN, device)
    // The tablet's start must not find the phone's app still mounted.
    await screen.unmountAsync()
  }
})
