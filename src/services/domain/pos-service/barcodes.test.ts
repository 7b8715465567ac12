import { formatBarcode, validateBarcode } from './barcodes'

test.each([
  { code: '4006381333931', isValid: true, formatted: '400-6381-33393-1' },
  { code: ' 036000291452\n', isValid: true, formatted: '0-36000-29145-2' },
  { code: '96385074', isValid: true, formatted: '9638-5074' },
  { code: '14006381333938', isValid: true, formatted: '14006381333938' },
  { code: ' ABCD1234 ', isValid: true, formatted: 'ABCD1234' },
  { code: 'abc123', isValid: false, formatted: 'abc123' },
  { code: 'AB 12', isValid: false, formatted: 'AB 12' },
  { code: '  ', isValid: false, formatted: '' },
  { code: null, isValid: false, formatted: '' },
])('the code $code', ({ code, isValid, formatted }) => {
  expect([validateBarcode(code), formatBarcode(code)]).toEqual([isValid, formatted])
})
