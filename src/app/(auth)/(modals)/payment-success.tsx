import { useLocalSearchParams } from 'expo-router'

import { PaymentSuccessScreen } from '@/components/payments/PaymentSuccessScreen'

export default function PaymentSuccess() {
  const { id } = useLocalSearchParams<{ id?: string }>()
  // Each payment gets a new screen.
  return <PaymentSuccessScreen key={id} handOverId={id} />
}
