import { useQuery } from '@tanstack/react-query'

import { getLoyaltyQualificationByPayment } from '@/services/domain/loyalty-service/qualification'
import { queryKeys } from '@/services/platform/query-keys'

/** The id is the backend's; without one nothing is read. */
export const useLoyaltyQualification = (paymentId?: number) =>
  useQuery({
    queryKey: queryKeys.loyalty.detail(paymentId ?? 0),
    queryFn: () => getLoyaltyQualificationByPayment(paymentId!),
    enabled: Boolean(paymentId),
    retry: false,
  })
