import { useLocalSearchParams } from 'expo-router'

import { PaymentSuccessScreen } from '@/components/payments/PaymentSuccessScreen'

export default function PaymentSuccess() {
  const { id } = useLocalSearchParams<{ id?: string }>()
  // Another payment begins anew.
  return <PaymentSuccessScreen key={id} handOverId={id} />
}
