let answer: boolean | undefined

/** Windows and bare Linux have no font for flags. They show its two letters instead, which are twice as wide. */
export function canDrawFlagEmoji(): boolean {
  if (answer === undefined) {
    const canvas = document.createElement('canvas').getContext('2d')
    const widthOf = (text: string) => canvas?.measureText(text).width ?? 0
    answer = widthOf('🇹🇿') < 0.9 * (widthOf('🇹') + widthOf('🇿'))
  }
  return answer
}
