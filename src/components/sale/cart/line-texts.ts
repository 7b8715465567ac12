import type { CartLine, CartLineModifier } from '@/types/cart'

/** What a variation is called when an item comes in one form only. */
const PLAIN_VARIATIONS = ['regular', 'default', 'standard', 'normal']

export function lineTitle({ name, variationName }: Pick<CartLine, 'name' | 'variationName'>): string {
  const variation = variationName?.toLowerCase()
  const isPlain = !variation || PLAIN_VARIATIONS.includes(variation) || variation === name.toLowerCase()
  return isPlain ? name : `${name} - ${variationName}`
}

/** Add-ons come with the item; the other options say what is to be left out or done differently. */
export const modifierLabel = ({ type, name }: Pick<CartLineModifier, 'type' | 'name'>): string =>
  `${type === 'modifier' ? '−' : '+'} ${name}`
