import { randomUUID } from 'node:crypto'

import { goOffline, goOnline } from '@test/owner-session'
import { backend, operator } from '@test/backend'
import { answerAlert } from '@test/notices'
import { fill, press, pressTwice, renderScreen } from '@test/render-screen'
import { type Shop, signInToShop } from '@test/shop'
import { screen, waitFor } from '@testing-library/react-native'

import { queryClient } from '@/services/platform/query-client'

import { EmailReportsScreen } from './EmailReportsScreen'

let shop: Shop
let address: string
beforeEach(async () => {
  shop = await signInToShop()
  address = `${randomUUID()}@example.com`
  await renderScreen(<EmailReportsScreen />)
  await fill('Email Address', address)
})
afterEach(goOnline)

const mails = async () => (await fetch(`${backend.mailUrl}?to=${address}`)).json()

test("the report lands in the mailbox with the day's figures", async () => {
  const sales = [12_000, 500].map((amount) => ({
    amount,
    reference: randomUUID(),
    api_source: 'TERMINAL',
    payment_method: 'cash',
  }))
  await shop.client.from('payments').insert(sales).throwOnError()
  await press('Send Daily Report')
  expect(await answerAlert()).toEqual({
    title: 'Report Sent! 📊',
    message: `Your daily sales report has been sent to ${address}.`,
  })
  expect(await mails()).toMatchObject([{ text: expect.stringContaining('Sales: 2\nGross sales: 12,500.00') }])
})

test.each([
  { button: 'Send Test Email', title: 'Test Email Sent! 📧', subject: /^Test Email from Dunox POS$/ },
  { button: 'Send Daily Report', title: 'Report Sent! 📊', subject: /^Olive Kitchen: sales on / },
])('a double tap on $button sends one mail', async ({ button, title, subject }) => {
  await pressTwice(button)
  await waitFor(() => expect(queryClient.isMutating()).toBe(0))
  expect((await answerAlert()).title).toBe(title)
  expect(await mails()).toMatchObject([{ subject: expect.stringMatching(subject) }])
})

test('an address that is none sends nothing', async () => {
  for (const typed of ['a@b', 'a b@c.d', 'a@b@c.d']) {
    await fill('Email Address', typed)
    screen.getByText('Please enter a valid email address')
    await press('Send Daily Report')
    expect((await answerAlert()).title).toBe('Invalid Email')
  }
  for (const typed of ['', 'a@b.c']) {
    await fill('Email Address', typed)
    expect(screen.queryAllByText('Please enter a valid email address').length).toBe(0)
  }
})

test('a mail that does not leave over a dead line is told in words for the owner', async () => {
  const send = globalThis.fetch
  jest.spyOn(globalThis, 'fetch').mockImplementation((input, init) => {
    if (!String(input).includes('/functions/v1/')) return send(input, init)
    return Promise.reject(new TypeError('Network request failed'))
  })
  await press('Send Daily Report')
  expect(await answerAlert()).toEqual({
    title: 'Failed to Send Report',
    message: 'No connection. Check your network and try again.',
  })
})

test("a refusal is told in the function's own words; offline nobody is signed in", async () => {
  const hourFull = Array.from({ length: 60 }, () => ({ user_id: shop.userId, recipient: address }))
  await operator().from('email_log').insert(hourFull).throwOnError()
  await press('Send Daily Report')
  expect(await answerAlert()).toEqual({
    title: 'Failed to Send Report',
    message: expect.stringMatching(/many/i),
  })

  goOffline()
  await press('Send Test Email')
  expect(await answerAlert()).toEqual({
    title: 'Failed to Send Test Email',
    message: 'User not authenticated',
  })
})
