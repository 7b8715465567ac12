import { localeMoney, plainMoney } from './money'

const noDecimals = { decimalPlaces: 0 }

test.each([
  { why: 'groups of three', amount: 1234567.5, symbol: '$', text: '$1,234,567.50' },
  { why: 'the minus stands behind the symbol', amount: -12, symbol: '$', text: '$-12.00' },
  { why: 'a missing symbol is the dollar', amount: 5, symbol: '', text: '$5.00' },
  { why: 'nothing is zero', amount: null, symbol: 'Sh', text: 'Sh0.00' },
  { why: 'nothing keeps its decimals', amount: null, symbol: 'Sh', options: noDecimals, text: 'Sh0.00' },
  { why: 'what is no number is zero', amount: NaN, symbol: 'Sh', text: 'Sh0.00' },
  { why: 'half a unit rounds up', amount: 1234.5, symbol: 'Sh', options: noDecimals, text: 'Sh1,235' },
  { why: 'half a cent rounds up', amount: 1.005, symbol: '$', text: '$1.01' },
  { why: 'without symbol', amount: 1234.5, symbol: 'Sh', options: { showSymbol: false }, text: '1,234.50' },
  { why: 'a residue is no debt', amount: 0.3 - 0.1 - 0.2, symbol: '$', text: '$0.00' },
])('plainMoney: $why', ({ amount, symbol, options, text }) => {
  expect(plainMoney(amount, symbol, options)).toBe(text)
})

test.each([
  { why: 'as the locale writes it', amount: -1234.5, code: 'USD', text: '-$1,234.50' },
  { why: 'no code is the dollar', amount: 1, code: '', text: '$1.00' },
  { why: 'the decimals asked for, not the yen’s own', amount: 10, code: 'JPY', text: '¥10.00' },
  { why: 'without symbol', amount: 1234.5, code: 'USD', options: { showSymbol: false }, text: '1,234.50' },
  { why: 'nothing is zero', amount: undefined, code: 'TZS', text: 'Sh0.00' },
])('localeMoney: $why', ({ amount, code, options, text }) => {
  expect(localeMoney(amount, { code, symbol: 'Sh' }, options)).toBe(text)
})

test('a currency that the device does not know is written plainly', () => {
  const warn = jest.spyOn(console, 'warn').mockImplementation()
  expect(localeMoney(1234.5, { code: 'XX', symbol: 'Sh' })).toBe('Sh1,234.50')
  expect(warn).toHaveBeenCalledWith('Currency formatting failed for code XX', expect.any(RangeError))
  warn.mockRestore()
})
