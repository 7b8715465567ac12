import type { User } from '@supabase/supabase-js'
import { create } from 'zustand'

interface AuthMirror {
  user: User | null
  isLoading: boolean
  error: string | null
  /** Who has just shown a mailed code or link, and so may set a password without knowing the old one. */
  recoveringUserId: string | null
  setUser: (user: User | null) => void
  setLoading: (isLoading: boolean) => void
  setError: (error: string | null) => void
}

/** Who is signed in, for code outside the screens. The auth provider writes it; nothing of it is stored. */
export const useAuthStore = create<AuthMirror>()((set) => ({
  user: null,
  isLoading: false,
  error: null,
  recoveringUserId: null,
  setUser: (user) => set({ user }),
  setLoading: (isLoading) => set({ isLoading }),
  setError: (error) => set({ error }),
}))
