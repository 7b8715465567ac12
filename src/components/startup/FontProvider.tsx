import { loadAsync } from 'expo-font'
import { useEffect, useState, type ReactNode } from 'react'

import { FONT_ASSETS } from '@/constants/Fonts'
import { FontContext } from '@/hooks/theme/useFonts'

const GIVE_UP_MS = 10_000

/** Each face on its own, so that one that is missing takes no other with it. */
async function loadFonts(): Promise<void> {
  const faces = Object.entries(FONT_ASSETS)
  const results = await Promise.allSettled(faces.map(([name, source]) => loadAsync(name, source)))
  const failures = results.flatMap((result, index) =>
    result.status === 'rejected' ? [{ name: faces[index]?.[0], reason: result.reason }] : [],
  )
  for (const { name, reason } of failures) console.error(`Failed to load font ${name}:`, reason)
  if (failures.length) console.warn('Proceeding without all fonts loaded')
}

/** The register opens with the platform's own letters rather than not at all. */
export function FontProvider({ children }: { children: ReactNode }) {
  const [fontsLoaded, setFontsLoaded] = useState(false)

  useEffect(() => {
    console.log('Loading fonts...')
    const timer = setTimeout(() => {
      console.warn('Font loading timed out after 10 seconds, proceeding with app startup')
      setFontsLoaded(true)
    }, GIVE_UP_MS)
    void loadFonts().then(() => {
      clearTimeout(timer)
      setFontsLoaded(true)
    })
    return () => clearTimeout(timer)
  }, [])

  return <FontContext value={{ fontsLoaded }}>{children}</FontContext>
}
