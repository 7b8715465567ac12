import { maskSecrets } from './mask-secrets'

test('secrets are hidden by the names of their fields, at any depth, and nothing else is', () => {
  const open = { name: 'Asha', shipping: 'none', opinion: 'good', requested_amount: 5, pin_code: null }
  const secret = {
    pin_code: '4711',
    requestedPin: 4711,
    accessToken: 'a',
    refresh_token: 'b',
    bank_account_number: '12',
    password: 'c',
  }
  const hidden = Object.fromEntries(Object.keys(secret).map((field) => [field, '***']))
  expect(maskSecrets({ ...open, lines: [{ ...open, member: secret }] })).toEqual({
    ...open,
    lines: [{ ...open, member: hidden }],
  })
})
