/*
 * Drives the three forms of the profile editor, the full screen, the short screen and the panel,
 * against a shop of its own for each test. Most tests type, save, read the alert and then compare
 * the stored row, since a message alone does not prove a write. Several change the row through
 * another client while the form is open, to show that a save touches only the fields edited in it.
 */
import { randomUUID } from 'node:crypto'
import { rmSync } from 'node:fs'

import { operator } from '@test/backend'
import { alerts, answerAlert } from '@test/notices'
import { failNext, goOffline, goOnline } from '@test/owner-session'
import { refuseReads } from '@test/refused-reads'
import { fill, press, pressTwice, renderScreen } from '@test/render-screen'
import { foundShop, type Shop, signInToShop, workAs } from '@test/shop'
import { screen, waitFor } from '@testing-library/react-native'

import { getCachedBusinessProfile } from '@/services/domain/receipt-service/receipt-profile'
import { offerFile } from '@/services/platform/device/files.node'
import { queryClient } from '@/services/platform/query-client'
import { supabase } from '@/services/platform/supabase'
import { useAppStore } from '@/store/useAppStore'

import { EditProfileScreen, ShortProfileScreen } from './EditProfileScreen'
import { ProfilePanel } from './ProfilePanel'

let shop: Shop
// The number has ten digits, as the editor demands, so that tests of other fields are not stopped
// by it.
beforeEach(async () => {
  shop = await signInToShop({ mobile_number: '0754210336' })
})
afterEach(goOnline)

const row = async () => (await shop.read('profiles'))[0]
/**
 * Asks storage itself through the public address: a path in the row does not show that the picture
 * is there.
 */
const isStored = async (path: string) =>
  (await fetch(supabase.storage.from('pos').getPublicUrl(path).data.publicUrl)).ok
const saved = { title: 'Success', message: 'Profile updated successfully' }

/**
 * The file must be on offer before the press, which opens the picker. The alert is consumed here,
 * so the next one belongs to the next action.
 */
async function chooseLogo(name: string, button = 'Upload Logo') {
  offerFile(name, 'picture')
  await press(button)
  return answerAlert()
}

test('a new business name is on the next receipt', async () => {
  // This first read fills the cache; without it the later check could not show that a save renews
  // it.
  expect((await getCachedBusinessProfile()).business_name).toBe('Olive Kitchen')
  const { router } = await renderScreen(<EditProfileScreen />)
  // One letter is enough for a business name, unlike a username.
  await fill('Business Name', 'O')
  await press('Save Changes')
  expect(await answerAlert()).toEqual(saved)
  expect(router.back).toHaveBeenCalledTimes(1)

  // Receipts that are shared name the first, printed ones the second.
  expect((await getCachedBusinessProfile()).business_name).toBe('O')
  await waitFor(() => expect(useAppStore.getState().userProfile?.business_name).toBe('O'))
})

test('broken rules are shown, follow the typing and write nothing', async () => {
  await renderScreen(<EditProfileScreen />)
  await fill('Username', 'Ol')
  await fill('Business Name', '')
  await press('Save Changes')
  await screen.findByText('Username must be at least 3 characters')
  screen.getByText('Business name is required')
  // Nine digits, eleven digits, and ten with a plus in front: each breaks the rule in its own way.
  for (const number of ['075421033', '07542103361', '+0754210336']) {
    await fill('Mobile Number', number)
    await screen.findByText('Please enter a valid 10-digit mobile number')
  }
  // Reads the row after all the typing, to show that the press on Save wrote nothing.
  expect(await row()).toMatchObject({ username: 'Olive Okoro', business_name: 'Olive Kitchen' })
})

test('the longer number that the wizard took does not stand in the way of a save', async () => {
  // A plus and twelve digits would be refused if typed here, but the number is left untouched and
  // must not block the save.
  await shop.client.from('profiles').update({ mobile_number: '+255754210336' }).eq('id', shop.userId)
  await renderScreen(<EditProfileScreen />)
  await press('Save Changes')
  expect(await answerAlert()).toEqual(saved)
})

test('a taken username, a refusal and a missing row are failures', async () => {
  // Random, so it cannot collide with a username left by another test or run.
  const username = randomUUID()
  await foundShop({ username })
  const { router } = await renderScreen(<EditProfileScreen />)
  await fill('Username', username)
  await press('Save Changes')
  expect((await answerAlert()).message).toBe('Username already exists. Please choose another.')

  await fill('Username', randomUUID())
  // The name is free this time, so the refused request must give the general message and not the
  // one about a taken username.
  await failNext(shop.userId, 'POST', 'rpc/change_record')
  await press('Save Changes')
  expect((await answerAlert()).message).toBe('Failed to update profile')

  // The form stays open while its row goes; an update that finds no row must not pass for a
  // success.
  await operator().from('profiles').delete().eq('id', shop.userId).throwOnError()
  await press('Save Changes')
  expect((await answerAlert()).message).toMatch(/deleted meanwhile/)
  // After each of the three failures the screen stays, and with it what was typed.
  expect(router.back).not.toHaveBeenCalled()
})

test('the logo is stored, replaced and removed; its old picture goes only when no row names it', async () => {
  await renderScreen(<EditProfileScreen />)
  expect((await chooseLogo('no-extension')).message).toBe('Business logo updated.')
  const first = (await row()).business_logo_path
  // A file name without an extension is stored as png, under the user's own folder.
  expect(first).toMatch(new RegExp(`^business-logos/${shop.userId}/\\d+\\.png$`))

  // The row is refused its new path and so still names the first picture, which therefore has to
  // stay.
  await failNext(shop.userId, 'PATCH', 'profiles')
  expect((await chooseLogo('b.jpg', 'Change Logo')).message).toBe('Failed to update business logo')
  expect(await isStored(first)).toBe(true)

  // The file is deleted after it was offered, so reading it fails before there is anything to
  // store.
  rmSync(offerFile('gone.png', 'picture').uri)
  await press('Change Logo')
  expect((await answerAlert()).title).toBe('Upload Failed')

  await chooseLogo('c.JPG', 'Change Logo')
  const second = (await row()).business_logo_path
  expect(second).toMatch(/\.jpg$/)
  // Only now does the row name the second picture, and the first one is deleted.
  expect([await isStored(first), await isStored(second)]).toEqual([false, true])

  // Two quick presses must count as one removal: one alert is answered below and none may be left
  // at the end.
  await pressTwice('Remove Logo')
  await waitFor(() => expect(queryClient.isMutating()).toBe(0))
  expect((await answerAlert()).message).toBe('Business logo removed.')
  expect([(await row()).business_logo_path, await isStored(second)]).toEqual([null, false])
  screen.getByText('Logo')
  expect(alerts()).toEqual([])
})

test('a save leaves alone a logo that has arrived since the form opened', async () => {
  await renderScreen(<EditProfileScreen />)
  await fill('Business Name', 'Olive Garden Bar')
  // The form was opened without a logo. Writing all its fields back would erase this path.
  await shop.client.from('profiles').update({ business_logo_path: 'new.png' }).eq('id', shop.userId)
  await press('Save Changes')
  await answerAlert()
  expect(await row()).toMatchObject({ business_name: 'Olive Garden Bar', business_logo_path: 'new.png' })
})

test.each([
  { where: 'The screen', shown: <EditProfileScreen /> },
  { where: 'The panel', shown: <ProfilePanel /> },
])('$where writes only what was changed in it, and tells what it has replaced', async ({ shown }) => {
  await renderScreen(shown)
  await fill('Business Name', 'Olive Bar')
  // Three columns change elsewhere, but only the business name is also edited here. The other two
  // must keep these values, and the clash must be told.
  const theirs = { business_name: 'Olive Inn', mobile_number: '0711111111', username: randomUUID() }
  await shop.client.from('profiles').update(theirs).eq('id', shop.userId).throwOnError()
  await press('Save Changes')
  await screen.findByText(
    'Business name was changed to Olive Inn by somebody else meanwhile. It is now Olive Bar.',
  )
  // The clash is a notice and not a failure: the save still succeeds and the name typed here wins.
  expect(await answerAlert()).toEqual(saved)
  expect(await row()).toMatchObject({ ...theirs, business_name: 'Olive Bar' })
})

test('a profile that cannot be read is no empty form', async () => {
  const allowReads = refuseReads('profiles')
  await renderScreen(<EditProfileScreen />)
  // A failed read must not open a blank form, whose save could overwrite the real profile.
  expect((await answerAlert()).message).toBe('Failed to load profile data')
  allowReads()
  await press('Try Again')
  await screen.findByDisplayValue('Olive Kitchen')

  // The form is already open, so this failure comes from the save and not from loading.
  goOffline()
  await press('Save Changes')
  expect((await answerAlert()).message).toBe('User not authenticated')
})

test('who may only read the settings changes nothing', async () => {
  // The form still opens and can be typed in; the refusal comes at the save.
  await workAs({ settings: { read: true } })
  await renderScreen(<EditProfileScreen />)
  await fill('Business Name', 'Mine')
  await press('Save Changes')
  expect((await answerAlert()).title).toBe('Access Restricted')
  expect((await row()).business_name).toBe('Olive Kitchen')
})

test('the short editor saves the texts and has no logo', async () => {
  await renderScreen(<ShortProfileScreen />)
  await fill('Mobile Number', '0711111111')
  // Queried without throwing, since absence is what is expected.
  expect(screen.queryAllByText('Business Logo').length).toBe(0)
  await press('Save Changes')
  expect(await answerAlert()).toEqual(saved)
  expect((await row()).mobile_number).toBe('0711111111')
})

test('the panel stays, and saves again', async () => {
  const { router } = await renderScreen(<ProfilePanel />)
  // The second round shows that the form accepts new changes after a save and reports no clash
  // with its own earlier write.
  for (const name of ['First', 'Second']) {
    await fill('Business Name', name)
    await press('Save Changes')
    expect(await answerAlert()).toEqual(saved)
    expect((await row()).business_name).toBe(name)
  }
  expect(router.back).not.toHaveBeenCalled()
  expect(alerts()).toEqual([])
})
