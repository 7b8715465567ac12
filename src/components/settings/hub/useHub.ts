import { useIsFocused } from 'expo-router'
import { useState } from 'react'

import { useCanAccessFullSettings } from '@/store/useTeamStore'

import type { AreaId } from './areas'

const startOf = (isRestricted: boolean): AreaId => (isRestricted ? 'hardware' : 'checkout')

/** The search and the chosen area of one visit: a tab stays mounted when it is left. */
export function useHub() {
  const isRestricted = !useCanAccessFullSettings()
  const isFocused = useIsFocused()
  const [search, setSearch] = useState('')
  const [selectedId, select] = useState(startOf(isRestricted))

  // Set while drawing, so that a panel left open by a manager is never drawn for the cashier who follows.
  const [seen, setSeen] = useState({ isRestricted, isFocused })
  if (seen.isRestricted !== isRestricted || seen.isFocused !== isFocused) {
    setSeen({ isRestricted, isFocused })
    const isLeft = seen.isFocused && !isFocused
    if (isLeft) setSearch('')
    if (isLeft || isRestricted) select(startOf(isRestricted))
  }

  return { isRestricted, search, setSearch, selectedId, select }
}
