import { AuthGatedStack } from '@/components/navigation/AuthGatedStack'
import { POSProvider } from '@/components/sale/POSProvider'
import { useSyncOnReconnect } from '@/hooks/shell/useSyncOnReconnect'

export default function SignedInLayout() {
  useSyncOnReconnect()
  return (
    <POSProvider>
      <AuthGatedStack />
    </POSProvider>
  )
}
