import { act, screen, waitFor } from '@testing-library/react-native'
import { router, Slot } from 'expo-router'
import { Modal, Text } from 'react-native'
import { createStore, useStore } from 'zustand'

import { UpdatePrompt } from '@/components/navigation/UpdatePrompt'
import { StartupTransitionContext, type StartupTransition } from '@/hooks/shell/useStartupTransition'
import { reportDeviceFacts } from '@/services/platform/device/device-facts.node'
import { systemScreens } from '@/services/platform/device/installer.node'
import { queryClient } from '@/services/platform/query-client'
import type { StandInAnswer } from '@test/http-stand-in'
import { alerts, answerAlert } from '@test/notices'
import { aPackage, startReleaseApi, type ReleaseApi } from '@test/releases'
import { press, pressTwice, renderRoutes, renderScreen } from '@test/render-screen'

import { AppUpdateSettingsScreen } from '../AppUpdateSettingsScreen'

let api: ReleaseApi
let installer: jest.SpyInstance

const count = (text: string) => screen.queryAllByText(text).length

function aSlowPackage() {
  let send = () => {}
  const file = new Promise<StandInAnswer>((resolve) => (send = () => resolve(aPackage())))
  return { file, send }
}

beforeEach(async () => {
  api = await startReleaseApi()
  reportDeviceFacts({ appVersion: '2.0.0' })
  installer = jest.spyOn(systemScreens, 'installer').mockResolvedValue()
})
afterEach(() => {
  jest.restoreAllMocks()
  queryClient.clear()
  return api.close()
})

test('the panel: no release, a newer one, an error, and the install of what was found', async () => {
  await renderScreen(<AppUpdateSettingsScreen />)
  await screen.findByText('Zolva is up to date.')
  expect([count('2.0.0'), count('Not available'), count('Update now')]).toEqual([1, 1, 0])

  api.publish()
  await press('Check for updates')
  await screen.findByText('Version 2.1.0 is ready to download and install.')

  api.answerWith(() => ({ status: 500, body: { error: 'Storage is down' } }))
  await press('Check for updates')
  await screen.findByText('Storage is down')

  const { file, send } = aSlowPackage()
  api.publish({}, file)
  await pressTwice('Update now')
  await screen.findByText('Preparing download…')
  expect(alerts()).toEqual([])
  send()
  await waitFor(() => expect(installer).toHaveBeenCalledTimes(1))
  await waitFor(() => expect(count('Preparing download…') + count('Downloading update…')).toBe(0))
})

test.each(['2.1.0', 'nightly'])('with %s installed, 2.1.0 is no update', async (appVersion) => {
  reportDeviceFacts({ appVersion })
  api.publish()
  await renderScreen(<AppUpdateSettingsScreen />)
  await screen.findByText('Zolva is up to date.')
  expect(count('Update now')).toBe(0)
})

test('a failed install says why and offers the setting', async () => {
  const setting = jest.spyOn(systemScreens, 'installPermission').mockResolvedValue()
  api.publish({}, aPackage({ certificates: ['other key'] }))
  await renderScreen(<AppUpdateSettingsScreen />)
  await press('Update now')
  expect(await answerAlert('Open settings')).toEqual({
    title: 'Unable to open installer',
    message: 'The downloaded update failed verification.',
  })
  expect(setting).toHaveBeenCalled()
  expect(installer).not.toHaveBeenCalled()
})

test('the prompt waits for the PIN, stays on the sale screen, and is made once', async () => {
  const TITLE = 'A Zolva update is available'
  const isPinDue = createStore<boolean>(() => true)
  const Layout = () => (
    <StartupTransitionContext value={{ loadingScreenActive: false } as StartupTransition}>
      <Slot />
      <UpdatePrompt isPinDue={useStore(isPinDue)} />
    </StartupTransitionContext>
  )
  const { file, send } = aSlowPackage()
  api.publish({}, file)
  await renderRoutes({
    '(tabs)/_layout': Layout,
    '(tabs)/index': () => <Text>Sale</Text>,
    '(tabs)/menu': () => <Text>Menu</Text>,
  })
  await waitFor(() => expect(screen.UNSAFE_queryAllByType(Modal).length).toBe(1))
  expect(count(TITLE)).toBe(0)

  act(() => isPinDue.setState(false))
  await screen.findByText('Version 2.1.0 is ready. You are currently using version 2.0.0.')
  act(() => router.navigate('/menu'))
  await waitFor(() => expect(count(TITLE)).toBe(0))
  act(() => router.navigate('/'))

  await pressTwice('Update now')
  await screen.findByText('Preparing download…')
  await press('Later')
  expect(count(TITLE)).toBe(1)
  act(() => screen.UNSAFE_getByType(Modal).props.onRequestClose())
  expect(count(TITLE)).toBe(0)
  send()
  await waitFor(() => expect(installer).toHaveBeenCalledTimes(1))

  api.publish({ version: '3.0.0' })
  await act(() => queryClient.refetchQueries({ queryKey: ['app-update'] }))
  expect(count(TITLE)).toBe(0)
})
