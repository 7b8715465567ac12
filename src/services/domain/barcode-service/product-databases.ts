/*
 * Asks two product databases for a code and turns their answers into the same kind of record. Each
 * answer must fit a schema. One that does not fit ends as null, just like a failed request, and
 * null from the first database sends the look-up to the second.
 */
import { z } from 'zod'

import { settings } from '@/constants/settings'
import { fetchOutsideJson } from '@/services/domain/shared/outside-json'
import type { ProductInfo } from '@/types/barcode'

const PATIENCE_MS = 8000

/** Anybody may edit these databases: a field that is empty or no text counts as missing. */
const text = z.string().min(1).optional().catch(undefined)

/**
 * A field that is not text becomes undefined on its own, so one odd field does not cost the whole
 * product.
 */
const foodAnswer = z.object({ status: z.literal(1), product: z.record(z.string(), text) })

const upcItem = z.object({
  title: text,
  brand: text,
  description: text,
  category: text,
  size: text,
  images: z.array(text).catch([]),
})
/**
 * The tuple asks for at least one item, so an empty list does not fit. Items after the first may
 * have any shape.
 */
const upcAnswer = z.object({ code: z.literal('OK'), items: z.tuple([upcItem], z.unknown()) })

/** Null from a service that no setting names, or that fails. */
async function ask(host: string, path: string): Promise<unknown> {
  if (!host) return null
  try {
    return await fetchOutsideJson({ host, path, patienceMs: PATIENCE_MS })
  } catch (error) {
    console.warn(`[BarcodeService] The look-up at ${host} failed:`, error)
    return null
  }
}

async function findInOpenFoodFacts(ean: string): Promise<ProductInfo | null> {
  // Encoded, so that a code with "/" or "?" in it cannot change the path: "a/b" becomes "a%2Fb".
  const answer = await ask(settings.openFoodFactsUrl, `/api/v0/product/${encodeURIComponent(ean)}.json`)
  // `data` is undefined when the answer does not fit, so a null answer and a wrong shape leave by
  // the same way.
  const product = foodAnswer.safeParse(answer).data?.product
  if (!product) return null
  return {
    name: product.product_name ?? product.product_name_en,
    brand: product.brands,
    description: product.generic_name ?? product.generic_name_en,
    category: product.categories,
    imageUrl: product.image_url ?? product.image_front_url,
    weight: product.quantity,
    ean,
  }
}

async function findInUpcDatabase(upc: string): Promise<ProductInfo | null> {
  const answer = await ask(settings.upcLookupUrl, `/prod/trial/lookup?upc=${encodeURIComponent(upc)}`)
  const item = upcAnswer.safeParse(answer).data?.items[0]
  if (!item) return null
  const { title, brand, description, category, images, size } = item
  return { name: title, brand, description, category, imageUrl: images[0], weight: size, upc }
}

/** The second is asked only when the first has nothing. */
export const findInProductDatabases = async (code: string): Promise<ProductInfo | null> =>
  (await findInOpenFoodFacts(code)) ?? findInUpcDatabase(code)
