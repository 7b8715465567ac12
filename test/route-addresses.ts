import type { RoutePath } from '@/constants/routes'

type Records = Record<
  | 'itemId'
  | 'variationId'
  | 'categoryId'
  | 'categoryName'
  | 'newParentId'
  | 'discountId'
  | 'customerId'
  | 'memberId'
  | 'paymentId',
  string
>

/** Gives a route's address, with a record where it needs one. */
export function addressesWith({ paymentId, discountId, customerId, memberId, ...records }: Records) {
  const { itemId, variationId, categoryId, categoryName, newParentId } = records
  const variation = { itemId, variationId }
  const category = { categoryId, categoryName }
  const params: Partial<Record<RoutePath, Record<string, string>>> = {
    '/(auth)/(modals)/loyalty-qualification': { paymentId, amount: '8000' },
    '/(auth)/(screens)/transaction-detail': { transactionId: paymentId },
    '/(auth)/item-discount-edit': { discountId },
    '/(auth)/(modals)/edit-item': { itemId },
    '/(auth)/(modals)/add-variation': { itemId },
    '/(auth)/(modals)/edit-variation': variation,
    '/(auth)/(modals)/adjust-stock': variation,
    '/(auth)/(modals)/edit-stock': variation,
    '/(auth)/(modals)/manage-stock': variation,
    '/(auth)/(modals)/category-details': category,
    '/(auth)/(modals)/edit-category': category,
    '/(auth)/(modals)/assign-items': category,
    '/(auth)/(modals)/move-category-confirmation': { ...category, newParentId, newParentName: 'Snacks' },
    '/(auth)/(modals)/customer-details': { customerId },
    '/(auth)/(screens)/team-member-edit': { memberId },
  }
  return (route: RoutePath): string =>
    params[route] ? `${route}?${new URLSearchParams(params[route])}` : route
}
