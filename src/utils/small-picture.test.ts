import { makeSmall } from './small-picture'

/** As large as a photo of this width and quality. `detail` says how much there is to see in it. */
const drawing = (detail: number) => async (uri: string, width: number) => async (quality: number) => ({
  uri: `${uri} ${width}`,
  name: 'small.jpg',
  size: width * width * quality * detail,
})

test.each([
  { why: 'a photo as it was taken', width: 4000, size: 3_900_000, detail: 0.2, drawnAt: 512 },
  { why: 'a busy photo, in a lower quality', width: 4000, size: 3_900_000, detail: 0.5, drawnAt: 512 },
  { why: 'a heavy one that is small enough', width: 300, size: 400_000, detail: 0.2, drawnAt: 300 },
  { why: 'one without a size', width: 0, size: undefined, detail: 0.2, drawnAt: 512 },
  { why: 'a small logo stays as it is', width: 300, size: 20_000, detail: 0.2, drawnAt: null },
])('a picture for a tile: $why', async ({ width, size, detail, drawnAt }) => {
  const small = await makeSmall({ uri: 'photo', name: 'photo.png', width, size }, drawing(detail))
  expect(small.uri).toBe(drawnAt ? `photo ${drawnAt}` : 'photo')
  expect(small.size).toBeLessThanOrEqual(60_000)
})
