/*
 * Puts POSProvider around the gated stack, so that the screens in it share one provider.
 */
import { AuthGatedStack } from '@/components/navigation/AuthGatedStack'
import { POSProvider } from '@/components/sale/POSProvider'

export default function SignedInLayout() {
  return (
    <POSProvider>
      <AuthGatedStack />
    </POSProvider>
  )
}
