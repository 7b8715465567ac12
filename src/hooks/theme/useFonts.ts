import { createContext, use } from 'react'

interface FontState {
  /** Loaded, failed or given up. Stays true. */
  fontsLoaded: boolean
}

export const FontContext = createContext<FontState>({ fontsLoaded: false })

export const useFonts = (): FontState => use(FontContext)
