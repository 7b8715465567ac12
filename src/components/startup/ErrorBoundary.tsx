/*
 * Catches what is thrown while the tree below renders and shows a plain page with the message,
 * both traces and a button. React first calls `getDerivedStateFromError`, which switches `render`
 * to that page, and after the commit `componentDidCatch`, which logs, adds the component stack and
 * hides the splash. `tryAgain` either has the page loaded anew or clears the state, so that the
 * children mount again.
 */
import { Component, type ErrorInfo, type ReactNode } from 'react'
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native'

import { BRAND_ACCENT } from '@/constants/Colors'
import { loadPageAnewFor } from '@/services/platform/device/page'
import { hideSplashScreen } from '@/services/platform/device/splash-screen'

interface Caught {
  hasError: boolean
  error: Error | null
  /**
   * Still null in the first render after a failure, since only `componentDidCatch` receives it.
   * Until then the page shows its fallback text for the component stack.
   */
  errorInfo: ErrorInfo | null
}

/**
 * Serves as both the starting state and the reset. It names all three fields because `setState`
 * merges: a field left out would keep its value from the last failure.
 */
const nothing: Caught = { hasError: false, error: null, errorInfo: null }

/** Stands outside every provider: what it shows may need neither theme nor fonts. */
export class ErrorBoundary extends Component<{ children: ReactNode }, Caught> {
  override state = nothing

  static getDerivedStateFromError(error: unknown): Partial<Caught> {
    // JavaScript can throw anything. `throw 'no data'` arrives here as a string and becomes an
    // `Error` with the message `no data`, so `render` can rely on `message` and `stack`.
    return { hasError: true, error: error instanceof Error ? error : new Error(String(error)) }
  }

  override componentDidCatch(error: Error, errorInfo: ErrorInfo) {
    console.error('Error caught by boundary:', error, errorInfo.componentStack)
    this.setState({ errorInfo })
    hideSplashScreen().catch((reason) => console.warn('Failed to hide splash screen on error:', reason))
  }

  /**
   * An arrow function, so that `this` survives being passed to `onPress`. When `loadPageAnewFor`
   * returns true the state is left alone and the error page stays; otherwise the children render
   * again, and if the cause persists they land back here.
   */
  private tryAgain = () => {
    const { error } = this.state
    if (!error || !loadPageAnewFor(error)) this.setState(nothing)
  }

  override render() {
    const { hasError, error, errorInfo } = this.state
    if (!hasError) return this.props.children
    return (
      <View style={styles.screen}>
        <Text accessibilityRole="header" style={styles.title}>
          Something went wrong
        </Text>
        <Text style={styles.message}>{error?.message || 'An unexpected error occurred'}</Text>
        <ScrollView keyboardShouldPersistTaps="handled" style={styles.box}>
          <Text selectable style={styles.trace}>
            Error: {error?.stack || 'No stack trace available'}
          </Text>
          <Text selectable style={styles.trace}>
            Component Stack: {errorInfo?.componentStack || 'No component stack available'}
          </Text>
        </ScrollView>
        <Pressable accessibilityRole="button" style={styles.button} onPress={this.tryAgain}>
          <Text style={styles.buttonText}>Try Again</Text>
        </Pressable>
      </View>
    )
  }
}

/**
 * The trace box stops at 200 high and scrolls inside, so a long stack does not push the button off
 * the screen.
 */
const styles = StyleSheet.create({
  screen: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 16,
    padding: 24,
    backgroundColor: '#ffffff',
  },
  title: { fontSize: 24, fontWeight: 'bold', color: '#121212' },
  message: { maxWidth: 560, fontSize: 16, textAlign: 'center', color: '#121212' },
  box: {
    flexGrow: 0,
    maxHeight: 200,
    width: '100%',
    maxWidth: 560,
    padding: 12,
    borderRadius: 8,
    backgroundColor: '#f5f5f5',
  },
  trace: {
    fontSize: 12,
    color: '#444444',
    fontFamily: 'monospace',
  },
  button: {
    minHeight: 48,
    justifyContent: 'center',
    paddingHorizontal: 32,
    borderRadius: 12,
    backgroundColor: BRAND_ACCENT,
  },
  buttonText: { fontSize: 16, fontWeight: 'bold', color: '#ffffff' },
})
