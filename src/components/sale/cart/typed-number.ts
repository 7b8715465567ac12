import { parseAmount } from '@/utils/amount'

/** Nothing yet, or digits are still to come: "2." and "1,500,0". */
const UNFINISHED = /^(\d*[.,]?|\d{1,3}(,\d{3})+,\d{0,2})$/

/** The number in a field that is being typed in; null while there is none, or its decimals are still to come. */
export function readTypedNumber(text: string): number | null {
  const number = /[.,]$/.test(text) ? null : parseAmount(text)
  return number !== null && number >= 0 ? number : null
}

/** No further key makes a number of it. */
export const isMistyped = (text: string): boolean => readTypedNumber(text) === null && !UNFINISHED.test(text)

/** Whether the text is no number, nor the beginning of one: the line then gets back its value from before. */
export const isWithoutNumber = (text: string): boolean => !/\d/.test(text) || isMistyped(text)
