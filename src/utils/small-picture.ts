import type { PickedFile } from '@/types/files'

/** Tiles are small, and every register loads all of them. */
const MAX_WIDTH = 512
const MAX_BYTES = 60_000
const QUALITIES = [0.8, 0.65, 0.5, 0.35]

/** Saves the picture in a quality from 0 to 1. */
export type Drawing = (quality: number) => Promise<PickedFile & { size: number }>

/** The picture in the size of a tile, as good as a small file allows. A small file stays as it is. */
export async function makeSmall(
  picture: PickedFile & { width: number },
  draw: (uri: string, width: number) => Promise<Drawing>,
): Promise<PickedFile> {
  const { width, ...file } = picture
  if (width > 0 && width <= MAX_WIDTH && file.size && file.size <= MAX_BYTES) return file
  const save = await draw(file.uri, width > 0 ? Math.min(width, MAX_WIDTH) : MAX_WIDTH)
  let saved = await save(QUALITIES[0]!)
  for (const quality of QUALITIES.slice(1)) {
    if (saved.size > MAX_BYTES) saved = await save(quality)
  }
  return saved
}
