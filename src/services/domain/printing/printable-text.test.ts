import { printable } from './printable-text'

test.each([
  { why: 'the command that opens the drawer', text: 'Hi\x1bp\x00\x19!\x7f', printed: 'Hip!' },
  { why: 'a letter whose low byte is ESC', text: 'ěp 䄛p', printed: 'ep ?p' },
  { why: 'accents', text: 'Crème brûlée, Straße', printed: 'Creme brulee, Strasse' },
  { why: 'an emoji is one character', text: 'Chef’s 🍔', printed: "Chef's ?" },
  { why: 'a line end cannot start a line', text: 'a\r\n[C]PAID', printed: 'a (C)PAID' },
  { why: 'tags', text: "<b>x</B><font size='big'", printed: "(b)x(/B)(font size='big'" },
  { why: 'markup split by a control code', text: '[\x00R]<\x01b>', printed: '(R)(b)' },
  { why: 'markup in wide letters', text: '［L］＜b＞', printed: '(L)(b)' },
  { why: 'harmless brackets', text: 'Kids <12 [XL]', printed: 'Kids <12 [XL]' },
])('printable: $why', ({ text, printed }) => {
  expect(printable(text)).toBe(printed)
})
