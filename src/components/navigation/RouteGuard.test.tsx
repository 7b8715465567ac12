import { readdirSync } from 'node:fs'
import path from 'node:path'

import { act, screen, waitFor } from '@testing-library/react-native'
import { router, type Href } from 'expo-router'
import { useEffect, type ReactElement } from 'react'
import { Text } from 'react-native'

import { press, renderRoutes } from '@test/render-screen'
import { hire, signInToShop, workAs } from '@test/shop'
import { ROUTES, SALE_SCREEN } from '@/constants/routes'
import { alertQueue, queueAlert } from '@/services/platform/device/alert-queue'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { TeamMember } from '@/types/team'

const APP = path.join(__dirname, '../../app')
const files = readdirSync(path.join(APP, '(auth)'), { recursive: true, encoding: 'utf8' })
  .filter((file) => file.endsWith('.tsx'))
  .map((file) => `(auth)/${file.replace('.tsx', '').replaceAll(path.sep, '/')}`)
const layouts = files.filter((file) => file.endsWith('/_layout'))
const screens = files.filter((file) => !layouts.includes(file))
const pathOf = (file: string) => `/${file}`.replace(/\/index$/, '')

const TAXES = '/(auth)/(modals)/taxes'
let mounted: string[] = []

/** The app's own layouts, around a line of text for each route of the table. */
function open(url: string) {
  mounted = []
  const routes: Record<string, () => ReactElement> = {}
  for (const layout of layouts) routes[layout] = require(path.join(APP, layout)).default
  for (const route of Object.keys(ROUTES)) {
    routes[screens.find((file) => pathOf(file) === route) ?? route.slice(1)] = function Screen() {
      useEffect(() => void mounted.push(route), [])
      return <Text>{route}</Text>
    }
  }
  return renderRoutes(routes, { url })
}

async function enterPin({ pin_code }: TeamMember) {
  await screen.findByText('Enter passcode')
  for (const digit of pin_code) await press(digit)
  await waitFor(() => expect(screen.queryAllByText('Enter passcode').length).toBe(0))
}

test('every signed-in route has its row in the table', () => {
  expect(screens.map(pathOf).filter((route) => !(route in ROUTES))).toEqual([])
})

test('a member without any right opens the routes that ask for none, and no others', async () => {
  await signInToShop()
  await workAs({})
  await open('/')
  for (const route of Object.keys(ROUTES)) {
    await act(async () => router.push(route as Href))
    if (router.canDismiss()) await act(async () => router.dismissAll())
  }
  const openToAll = Object.entries(ROUTES).flatMap(([route, right]) => (right === null ? [route] : []))
  expect(new Set(mounted)).toEqual(new Set(openToAll))
})

test('a cashier who types the address of the taxes is refused, and finds the way to the sale', async () => {
  await signInToShop()
  await workAs('cashier')
  await open('/taxes')
  await screen.findByText('Access Restricted')
  await press('Return to POS')
  await screen.findByText(SALE_SCREEN)
  expect(mounted).toEqual([SALE_SCREEN])
})

test.each([
  { url: '/taxes', role: 'manager', then: TAXES },
  { url: '/taxes', role: 'cashier', then: 'Access Restricted' },
  { url: '/hardware', role: 'cashier', then: '/(auth)/hardware' },
  { url: '/transactions', role: 'cashier', then: '/(auth)/(tabs)/transactions' },
] as const)('$url waits for a PIN; that of a $role shows $then', async ({ url, role, then }) => {
  await signInToShop()
  const member = await hire(role)
  await open(url)
  await screen.findByText('Enter passcode')
  expect(mounted).toEqual([])
  await enterPin(member)
  expect(await screen.findByText(then)).toBeVisible()
})

test('a screen outlasts the idle lock for the same operator, but is closed to one without its right', async () => {
  await signInToShop()
  const cashier = await hire('cashier')
  const manager = await workAs('manager')
  const lock = () =>
    act(() => {
      useTeamStore.getState().setTeamPinValidated(false)
      usePosRuntimePolicyStore.getState().lockTerminal('idle')
    })
  await open('/taxes')
  await screen.findByText(TAXES)

  lock()
  await enterPin(manager)
  expect(mounted).toEqual([TAXES])
  expect(screen.getByText(TAXES)).toBeVisible()

  lock()
  await enterPin(cashier)
  expect(screen.queryByText(TAXES)).toBeNull()
})

test.each([
  { next: 'who may change items too', rights: 'manager', starts: 1 },
  { next: 'who may only look at them', rights: { inventory: { read: true } }, starts: 2 },
] as const)('a form that was left open: $next finds it mounted $starts times', async ({ rights, starts }) => {
  const form = '/(auth)/(modals)/create-item'
  await signInToShop()
  const next = await hire(rights, 'Next')
  await workAs('manager')
  await open('/create-item')
  await screen.findByText(form)
  act(() => void useTeamStore.getState().setTeamPinValidated(false))
  await waitFor(() => expect(screen.queryAllByText(form)).toHaveLength(0))
  await enterPin(next)
  await screen.findByText(form)
  expect(mounted).toEqual(Array(starts).fill(form))
})

test('a question that a manager has left open is taken back before a cashier can answer it', async () => {
  const answers: string[] = []
  const answer = (text: string, style?: 'cancel') => ({ text, style, onPress: () => answers.push(text) })
  await signInToShop()
  const cashier = await hire('cashier')
  const manager = await workAs('manager')
  const lock = () => act(() => void useTeamStore.getState().setTeamPinValidated(false))
  await open('/create-item')
  await screen.findByText('/(auth)/(modals)/create-item')
  queueAlert('Delete this item?', undefined, [answer('Cancel', 'cancel'), answer('Delete')])
  queueAlert('Payment not recorded', undefined, [answer('Retry'), answer('Give up')])

  lock()
  await enterPin(manager)
  expect(answers).toEqual([])
  lock()
  await enterPin(cashier)
  expect(answers).toEqual(['Cancel'])
  expect(alertQueue.getState().alerts).toMatchObject([{ title: 'Payment not recorded' }])
  alertQueue.setState({ alerts: [] })
})

test('an incomplete profile does not keep a cashier from selling', async () => {
  await signInToShop({ mobile_number: null })
  await workAs('cashier')
  const { pathname } = await open('/')
  await screen.findByText(SALE_SCREEN)
  await press('More', 'tab')
  expect(pathname()).toBe('/menu')
})
