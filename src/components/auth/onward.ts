import type { Href } from 'expo-router'

interface PasskeyOptions {
  email?: string
  /** Takes the address with which a browser returns to the app. */
  onCallbackUrl: (url: string) => Promise<void>
}

interface Onward {
  createAccount: Href | null
  /** Is given the address as `email`. */
  forgotPassword: string | null
  signInWithPasskey: ((options: PasskeyOptions) => Promise<unknown>) | null
}

/** Other ways than the password. What does not exist yet is null, and no button leads to it. */
export const onward: Onward = { createAccount: null, forgotPassword: null, signInWithPasskey: null }
