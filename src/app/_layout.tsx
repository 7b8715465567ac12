import { BottomSheetModalProvider } from '@gorhom/bottom-sheet'
import { QueryClientProvider } from '@tanstack/react-query'
import { StyleSheet } from 'react-native'
import { GestureHandlerRootView } from 'react-native-gesture-handler'
import { Provider } from 'react-redux'
import { Toaster } from 'sonner-native'

import { AuthProvider } from '@/components/auth/AuthProvider'
import { ProfileProvider } from '@/components/profile/ProfileProvider'
import { POSCartProvider } from '@/components/sale/CartProvider'
import {
  AppInitializer,
  ErrorBoundary,
  FontProvider,
  MainLayout,
  StartupTransitionProvider,
} from '@/components/startup'
import { AlertHost } from '@/components/ui/AlertHost'
import { hideSplashScreen, holdSplashScreen } from '@/services/platform/device/splash-screen'
import { NetworkProvider } from '@/services/platform/network-handler'
import { queryClient } from '@/services/platform/query-client'
import { store } from '@/store/app-state'

/** However a start goes, the platform's splash screen is gone by then. */
const SPLASH_LIMIT_MS = 8000

holdSplashScreen().catch((error) => console.warn('The splash screen may hide early:', error))
setTimeout(() => void hideSplashScreen().catch(() => undefined), SPLASH_LIMIT_MS)

/** Each provider builds on those around it. */
export default function RootLayout() {
  return (
    <ErrorBoundary>
      <QueryClientProvider client={queryClient}>
        <Provider store={store}>
          <FontProvider>
            <GestureHandlerRootView style={styles.fill}>
              <NetworkProvider>
                <AuthProvider>
                  <ProfileProvider>
                    <POSCartProvider>
                      <BottomSheetModalProvider>
                        <StartupTransitionProvider>
                          <AppInitializer>
                            <MainLayout />
                          </AppInitializer>
                        </StartupTransitionProvider>
                      </BottomSheetModalProvider>
                    </POSCartProvider>
                  </ProfileProvider>
                </AuthProvider>
              </NetworkProvider>
              <AlertHost />
              <Toaster />
            </GestureHandlerRootView>
          </FontProvider>
        </Provider>
      </QueryClientProvider>
    </ErrorBoundary>
  )
}

const styles = StyleSheet.create({ fill: { flex: 1 } })
