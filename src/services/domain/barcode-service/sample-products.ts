/*
 * Holds made-up products under fixed codes, which the look-up finds before it asks a database.
 */
import type { ProductInfo } from '@/types/barcode'

/**
 * Without a date the key is left out altogether. An undefined one would wipe out the date read
 * from the code when the sample is spread over it.
 */
const sample = (name: string, description: string, category: string, price: number, expiryDate?: string) => ({
  name,
  brand: 'Sample',
  description,
  category,
  price,
  ...(expiryDate && { expiryDate }),
})

/** For trying the look-up, without a network too. */
export const SAMPLE_PRODUCTS = new Map<string, ProductInfo>([
  ['1234567890123', sample('Sample Cola', 'Soft drink, 500 ml', 'Beverages', 1500, '2035-12-31')],
  ['123456789012', sample('Sample Milk', 'Long-life milk, 1 l', 'Dairy', 3000, '2035-06-30')],
  ['987654321098', sample('Sample Biscuits', 'Butter biscuits, 200 g', 'Snacks', 2000, '2035-09-30')],
  ['111222333444', sample('Sample Soap', 'Bar of soap, 100 g', 'Household', 1000)],
  ['9520000000011', sample('Sample Notebook', 'Ruled, 96 pages', 'Stationery', 2500)],
])
