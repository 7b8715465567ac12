import { withoutNoise } from '@/utils/numbers'

export interface LoyaltyLine {
  itemId: string | null
  categoryId: string | null
  quantity: number
}

export interface LoyaltySale {
  amount: number
  lines: LoyaltyLine[]
  /** When it was made, not when it was sent. */
  madeAt: string
}

export interface LoyaltyRule {
  rule_type: string
  points_value: number
  spend_amount?: number | null
  min_quantity?: number | null
  item_id?: string | null
  category_id?: string | null
}

export interface LoyaltyPromotion {
  promotion_type: string
  eligibility_type: string
  multiplier_value?: number | null
  bonus_points?: number | null
  minimum_spend?: number | null
  starts_at?: string | null
  ends_at?: string | null
  items?: { item_id: string }[]
  categories?: { category_id: string }[]
}

function pointsFromRule(rule: LoyaltyRule, { amount, lines }: LoyaltySale): number {
  const value = rule.points_value
  if (value <= 0) return 0
  const perPiece = (field: 'itemId' | 'categoryId', id?: string | null) => {
    const quantity = lines.reduce((sum, line) => (id && line[field] === id ? sum + line.quantity : sum), 0)
    return quantity >= (rule.min_quantity ?? 0) ? quantity * value : 0
  }
  switch (rule.rule_type) {
    case 'visit':
      return value
    case 'spend': {
      const step = rule.spend_amount ?? 0
      // 0.3 / 0.1 is just under 3.
      return value * (step > 0 ? Math.floor(amount / step + 1e-9) : amount)
    }
    case 'item':
      return perPiece('itemId', rule.item_id)
    case 'category':
      return perPiece('categoryId', rule.category_id)
    default:
      return 0
  }
}

function promotionApplies(promotion: LoyaltyPromotion, { amount, lines, madeAt }: LoyaltySale): boolean {
  const { starts_at, ends_at, minimum_spend, items = [], categories = [] } = promotion
  const time = Date.parse(madeAt)
  if ((starts_at && Date.parse(starts_at) > time) || (ends_at && Date.parse(ends_at) < time)) return false
  if (amount < (minimum_spend ?? 0)) return false
  switch (promotion.eligibility_type) {
    case 'all_items_categories':
      return true
    case 'specific_items':
      return lines.some(({ itemId }) => items.some(({ item_id }) => item_id === itemId))
    case 'specific_categories':
      return lines.some(({ categoryId }) => categories.some(({ category_id }) => category_id === categoryId))
    default:
      return false
  }
}

function bonusFrom(
  { promotion_type, multiplier_value, bonus_points }: LoyaltyPromotion,
  base: number,
): number {
  if (promotion_type === 'multiplier_points') return base * Math.max((multiplier_value ?? 1) - 1, 0)
  return promotion_type === 'bonus_points' ? (bonus_points ?? 0) : 0
}

/** Not yet whole points. Every rule counts, and every promotion adds to the bonus on its own. */
export function pointsOf(sale: LoyaltySale, rules: LoyaltyRule[], promotions: LoyaltyPromotion[]) {
  const base = rules.reduce((sum, rule) => sum + pointsFromRule(rule, sale), 0)
  const bonus = promotions
    .filter((promotion) => promotionApplies(promotion, sale))
    .reduce((sum, promotion) => sum + bonusFrom(promotion, base), 0)
  return { base: withoutNoise(base), bonus: withoutNoise(bonus) }
}
