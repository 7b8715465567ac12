import { useCustomer } from '@/hooks/queries/useCustomers'
import { useIsOnline } from '@/hooks/useIsOnline'
import { usePOSCart } from '@/hooks/usePOSCart'

/** Who pays. No payment waits for the record: until it is read, or when that fails, the cart's copy serves. */
export function usePayingCustomer(customerId: string | undefined) {
  const { data: loaded } = useCustomer(customerId, useIsOnline())
  const inCart = usePOSCart(({ selectedCustomer }) =>
    selectedCustomer?.id === customerId ? selectedCustomer : null,
  )
  const customer = loaded ?? inCart
  return {
    name: `${customer?.first_name ?? ''} ${customer?.last_name ?? ''}`.trim(),
    phone: customer?.phone_number ?? '',
    email: customer?.email,
  }
}
