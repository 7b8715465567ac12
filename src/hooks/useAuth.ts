import type { Session, User } from '@supabase/supabase-js'
import { createContext, use } from 'react'

import type { Operations } from '@/services/app/session/operations'

export interface AuthContextValue extends Operations {
  user: User | null
  /** Of the backend, or made on this device when it starts offline (see `createOfflineSession`). */
  session: Session | null
  /** It is known whether somebody is signed in. Stays true. */
  initialized: boolean
  isAuthenticated: boolean
  /** The start or an operation below is under way. */
  isLoading: boolean
  /** What went wrong last; it stays until the next failure. */
  error: string | null
  /** Signed up just now: the business profile comes first. Only the screens set it. */
  isNewUser: boolean
  setIsNewUser: (isNewUser: boolean) => void
  /** Counts the attempts to sign in, so that a fresh sign-in can be told from a restored session. */
  signInVersion: number
  showPassword: boolean
  handleShowPassword: () => void

  /** Keeps the failure's text in `error` and shows it. */
  handleError: (error: unknown) => void
}

export const AuthContext = createContext<AuthContextValue | null>(null)

export function useAuth(): AuthContextValue {
  const context = use(AuthContext)
  if (!context) throw new Error('useAuth must be used within an AuthProvider')
  return context
}
