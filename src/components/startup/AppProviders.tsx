/*
 * Nests the app-wide contexts around the children, from the query client on the outside to the
 * startup transition on the inside. A component can read only the contexts of providers above it,
 * so the nesting is also the order of dependence: network wraps auth, and auth wraps profile and
 * cart.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { Platform, StyleSheet } from 'react-native'
import { GestureHandlerRootView } from 'react-native-gesture-handler'

import { AuthProvider } from '@/components/auth/AuthProvider'
import { ProfileProvider } from '@/components/profile/ProfileProvider'
import { POSCartProvider } from '@/components/sale/CartProvider'
import { AlertHost } from '@/components/ui/AlertHost'
import { OverlayProvider } from '@/components/ui/layers'
import { NetworkProvider } from '@/services/platform/network-handler'
import { queryClient } from '@/services/platform/query-client'

import { FontProvider } from './FontProvider'
import { StartupTransitionProvider } from './StartupTransitionProvider'

/** Each provider builds on those around it. */
export function AppProviders({ children }: { children: ReactNode }) {
  // Moving a provider outward takes away the contexts it passes on the way. `AlertHost` sits
  // inside the overlay provider but beside the network one, so it cannot use network, auth or
  // cart.
  return (
    <QueryClientProvider client={queryClient}>
      <FontProvider>
        <GestureHandlerRootView style={styles.fill}>
          <OverlayProvider>
            <NetworkProvider>
              <AuthProvider>
                <ProfileProvider>
                  <POSCartProvider>
                    <StartupTransitionProvider>{children}</StartupTransitionProvider>
                  </POSCartProvider>
                </ProfileProvider>
              </AuthProvider>
            </NetworkProvider>
            {/* Android shows the same queue as the system's own alerts. */}
            {Platform.OS === 'web' && <AlertHost />}
          </OverlayProvider>
        </GestureHandlerRootView>
      </FontProvider>
    </QueryClientProvider>
  )
}

/**
 * The gesture root is a real view; without `flex: 1` it would shrink to its content, and screens
 * that fill their parent would collapse.
 */
const styles = StyleSheet.create({ fill: { flex: 1 } })
