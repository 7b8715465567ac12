/** What Unicode does not take apart into a plain letter and its accent. */
const PLAIN_FORMS: Record<string, string> = {
  ß: 'ss',
  æ: 'ae',
  Æ: 'AE',
  œ: 'oe',
  Œ: 'OE',
  ø: 'o',
  Ø: 'O',
  đ: 'd',
  Đ: 'D',
  ł: 'l',
  Ł: 'L',
  ı: 'i',
  '‘': "'",
  '’': "'",
  '“': '"',
  '”': '"',
  '–': '-',
  '—': '-',
  '×': 'x',
  '⁄': '/',
}

const CONTROL_CODES = /[\x00-\x1f\x7f]/g
/** Accents, and the joiners and direction marks that show nothing. */
const MARKS = /[\u0300-\u036f\u200b-\u200f\ufe00-\ufe0f]/g

/**
 * Names, notes and addresses as a printer may get them: one line of plain ASCII that is neither a command nor
 * markup. Some come from strangers (web orders), and five bytes open the cash drawer.
 */
export const printable = (text: string): string =>
  text
    .normalize('NFKD')
    .replace(/[\t\r\n]+/g, ' ')
    .replace(CONTROL_CODES, '')
    .replace(MARKS, '')
    .replace(/[^ -~]/gu, (character) => PLAIN_FORMS[character] ?? '?')
    .replace(/\[([LCR])\]/gi, '($1)')
    .replace(/<(\/?[a-z][^<>]*)>/gi, '($1)')
    .replace(/<(?=\/?[a-z])/gi, '(')
