/*
 * Shows the welcome screen, to which the index route sends visitors without a session.
 */
import { WelcomeScreen } from '@/components/auth/WelcomeScreen'

export default function App() {
  return <WelcomeScreen />
}
