import type { ProductInfo } from '@/types/barcode'
import type { Category } from '@/types/catalog'

import type { ItemFormValues } from '../item-form'

function findCategory(categories: readonly Category[], productCategory: string) {
  const wanted = productCategory.toLowerCase()
  return categories.find(({ name }) => {
    const own = name.toLowerCase()
    return own.includes(wanted) || wanted.includes(own)
  })
}

/** What a looked-up product adds to the form. It replaces nothing that the user has entered. */
export function fillFromProduct(
  values: ItemFormValues,
  product: ProductInfo,
  categories: readonly Category[],
): Partial<ItemFormValues> {
  const { name, description, price, expiryDate, category, imageUrl } = product
  const filled: Partial<ItemFormValues> = {}
  const texts = { name, description, price: price ? String(price) : '', expiry: expiryDate }
  for (const field of ['name', 'description', 'price', 'expiry'] as const) {
    if (texts[field] && !values[field].trim()) filled[field] = texts[field]
  }
  const match = category && !values.categoryId && findCategory(categories, category)
  if (match) filled.categoryId = match.id
  if (imageUrl && !values.tile.imageUri) filled.tile = { ...values.tile, imageUri: imageUrl }
  return filled
}
