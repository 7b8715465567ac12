import { decodeText } from './decode-text'

const text = 'name;Glühwein “Öko” 5 €'
const swapped = (content: string) => Buffer.from(content, 'utf16le').swap16()
const windows = Buffer.from(
  text.replace(/[“”€]/g, (letter) => ({ '“': '\x93', '”': '\x94' })[letter] ?? '\x80'),
  'latin1',
)

test.each([
  { encoding: 'UTF-8', bytes: Buffer.from(text) },
  { encoding: 'UTF-8 with a mark', bytes: Buffer.from(`\ufeff${text}`) },
  { encoding: 'UTF-16', bytes: Buffer.from(`\ufeff${text}`, 'utf16le') },
  { encoding: 'UTF-16 without a mark', bytes: Buffer.from(text, 'utf16le') },
  { encoding: 'UTF-16 in the other order', bytes: swapped(`\ufeff${text}`) },
  { encoding: 'Windows-1252', bytes: windows },
])('reads $encoding', ({ bytes }) => {
  // As on Android, whose engine knows no other.
  const Original = TextDecoder
  jest.spyOn(globalThis, 'TextDecoder').mockImplementation((label, options) => {
    if (label !== 'utf-8') throw new RangeError(`Unknown encoding: ${label}`)
    return new Original(label, options)
  })
  expect(decodeText(bytes)).toBe(text)
  jest.restoreAllMocks()
})

test.each([
  { why: 'letters that Windows-1252 lacks', bytes: Buffer.from('Gl\x81hwein', 'latin1') },
  { why: 'UTF-8 with a broken letter', bytes: Buffer.concat([Buffer.from('Glühwein'), Buffer.from([0xe9])]) },
])('refuses $why', ({ bytes }) => {
  expect(() => decodeText(bytes)).toThrow('encoding')
})
