/*
 * Looks up codes against two local servers in place of the product databases, with the network
 * state set by hand. Both know nothing by default, and a test gives them an answer where it needs
 * one. The recorded requests show what each was asked, and that offline neither is.
 */
import '@test/register-settings'

import { settings } from '@/constants/settings'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { type StandIn, type StandInAnswer, startStandIn } from '@test/http-stand-in'

import { lookupBarcodeInfo } from '.'
import { parseExpiryFromBarcode } from './expiry'

const CODE = '4006381333931'
/**
 * Characters 8 to 13 read as 2049-12-31. The weighted sum of the 13 digits is 86, not a multiple
 * of 10, so this is no true EAN-13 and the date counts.
 */
const DATED = '4006381491231'

let food: StandIn
let upc: StandIn

beforeEach(async () => {
  jest.spyOn(console, 'warn').mockImplementation()
  reportNetworkState({ isConnected: true, isInternetReachable: true })
  food = await startStandIn(() => ({ body: { status: 0 } }))
  upc = await startStandIn(() => ({ body: { code: 'OK', items: [] } }))
  // One address ends in "/" and the other does not, yet the paths expected below have a single
  // slash at the front in both cases.
  Object.assign(settings, { openFoodFactsUrl: `${food.url}/`, upcLookupUrl: upc.url })
})
afterEach(() => Promise.all([food.close(), upc.close()]))

// The clock stands at 9:00 on 15 June 2026. "260615" means midnight of that day, which has passed,
// so it gives no date. The two true article numbers would otherwise read as days in December 2030.
test.each([
  { why: 'tomorrow', digits: '260616', date: '2026-06-16' },
  { why: 'today', digits: '260615' },
  { why: 'of the last century', digits: '500101' },
  { why: 'a 30th of February', digits: '270230', date: '2027-03-02' },
  { why: 'a month 13', digits: '271301' },
  { why: 'a day 0', digits: '270100' },
  { why: 'too short', digits: '27011' },
  { why: 'the end of a true EAN-13', digits: '301213' },
  { why: 'a part of a true GTIN-14', digits: '3012156' },
  { why: 'letters', digits: '27O101' },
])('the expiry date in a code: $why', ({ digits, date }) => {
  expect(parseExpiryFromBarcode(`4006381${digits}`, new Date(2026, 5, 15, 9))).toBe(date)
})

test('the food database goes first, and the date from the digits stays', async () => {
  // The empty name, the number and the list each count as missing on their own: the English name
  // steps in, and the rest of the product is kept.
  const product = { product_name: '', product_name_en: 'Tea', brands: 7, image_front_url: 'a.png', tags: [] }
  food.answerWith(() => ({ body: { status: 1, product } }))
  expect(await lookupBarcodeInfo(DATED)).toEqual({
    success: true,
    productInfo: { name: 'Tea', imageUrl: 'a.png', ean: DATED, expiryDate: '2049-12-31' },
  })
  expect(food.requests).toMatchObject([{ path: `/api/v0/product/${DATED}.json` }])
  expect(upc.requests).toEqual([])
})

test.each<{ why: string; answer: StandInAnswer }>([
  { why: 'does not know it', answer: { body: { status: 0, product: {} } } },
  { why: 'fails', answer: { status: 500, body: { status: 1, product: {} } } },
  { why: 'sends a page', answer: { body: '<html>' } },
  { why: 'cuts the line', answer: 'drop' },
])('the second database is asked when the first $why', async ({ answer }) => {
  // The failing row has a body that would pass as a product, so only the status 500 sends the
  // look-up on.
  food.answerWith(() => answer)
  const items = [{ title: 'Pen', size: '1 pc', images: ['b.png', 'c.png'] }, { title: 'Other' }]
  upc.answerWith(() => ({ body: { code: 'OK', items } }))
  const { productInfo } = await lookupBarcodeInfo(CODE)
  // Only the first item and its first picture are used.
  expect(productInfo).toEqual({ name: 'Pen', weight: '1 pc', imageUrl: 'b.png', upc: CODE })
})

test('a code that nobody knows fails, and cannot change an address', async () => {
  expect(await lookupBarcodeInfo('../a?b&c')).toEqual({
    success: false,
    error: 'Product not found in database',
  })
  // "/", "?" and "&" arrive encoded, so the code stays one part of the path, or one parameter.
  expect([...food.requests, ...upc.requests].map(({ path }) => path)).toEqual([
    '/api/v0/product/..%2Fa%3Fb%26c.json',
    '/prod/trial/lookup?upc=..%2Fa%3Fb%26c',
  ])
})

test('offline, only the samples and the digits answer', async () => {
  reportNetworkState({ isConnected: false, isInternetReachable: false })
  expect((await lookupBarcodeInfo('123456789012')).productInfo).toMatchObject({ name: 'Sample Milk' })
  // A date alone is a success, even with no product found.
  expect(await lookupBarcodeInfo(DATED)).toEqual({ success: true, productInfo: { expiryDate: '2049-12-31' } })
  expect((await lookupBarcodeInfo(CODE)).error).toBe('No internet connection and product not found locally')
  expect([...food.requests, ...upc.requests]).toEqual([])
})
