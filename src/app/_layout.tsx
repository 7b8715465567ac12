/*
 * Starts the app: holds the splash screen as soon as the module loads, sets a timer that hides it
 * at the latest, and nests the providers around the main layout. ErrorBoundary is outermost, so
 * that it also catches what the providers throw while rendering.
 */
import { LocationSwitchHandler } from '@/components/locations/LocationSwitchHandler'
import { AppInitializer } from '@/components/startup/AppInitializer'
import { AppProviders } from '@/components/startup/AppProviders'
import { ErrorBoundary } from '@/components/startup/ErrorBoundary'
import { MainLayout } from '@/components/startup/MainLayout'
import { hideSplashScreen, holdSplashScreen } from '@/services/platform/device/splash-screen'

/** The platform's splash screen is hidden after this time, even if the start hangs. */
const SPLASH_LIMIT_MS = 8000

holdSplashScreen().catch((error) => console.warn('The splash screen may hide early:', error))
// This timer does not depend on rendering, so it also fires when no component ever mounts.
setTimeout(() => void hideSplashScreen().catch(() => undefined), SPLASH_LIMIT_MS)

export default function RootLayout() {
  return (
    <ErrorBoundary>
      <AppProviders>
        <AppInitializer>
          <LocationSwitchHandler>
            <MainLayout />
          </LocationSwitchHandler>
        </AppInitializer>
      </AppProviders>
    </ErrorBoundary>
  )
}
