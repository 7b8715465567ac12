// A digit's seven bars in the right half of an EAN-13. The left half has them inverted (L) or reversed (G).
const RIGHT = '1110010 1100110 1101100 1000010 1011100 1001110 1010000 1000100 1001000 1110100'.split(' ')
/** The first digit has no bars: it is told by which of the next six are L and which G. */
const LEFT_KINDS = 'LLLLLL LLGLGG LLGGLG LLGGGL LGLLGG LGGLLG LGGGLL LGLGLG LGLGGL LGGLGL'.split(' ')

const [WIDTH, HEIGHT, BAR] = [640, 480, 4]
const [BLACK, WHITE, NO_COLOR] = [16, 235, 128]

function barsOf(ean13: string): string {
  const digits = [...ean13.slice(1)].map((digit) => [...RIGHT[Number(digit)]!])
  const left = [...LEFT_KINDS[Number(ean13[0])]!].map((kind, index) =>
    kind === 'G' ? digits[index]!.reverse() : digits[index]!.map((bar) => 1 - Number(bar)),
  )
  return ['101', ...left.flat(), '01010', ...digits.slice(6).flat(), '101'].join('')
}

/** A Y4M clip of the code, which Chromium plays in a loop in place of a camera. */
export function drawBarcodeClip(ean13: string): Buffer {
  const bars = barsOf(ean13)
  const margin = (WIDTH - bars.length * BAR) / 2
  const line = Buffer.from(
    Array.from({ length: WIDTH }, (_, x) => (bars[Math.floor((x - margin) / BAR)] === '1' ? BLACK : WHITE)),
  )
  return Buffer.concat([
    Buffer.from(`YUV4MPEG2 W${WIDTH} H${HEIGHT} F10:1 Ip A1:1 C420jpeg\nFRAME\n`),
    Buffer.alloc(WIDTH * HEIGHT, line),
    Buffer.alloc((WIDTH * HEIGHT) / 2, NO_COLOR),
  ])
}
