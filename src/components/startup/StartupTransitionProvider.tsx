import { useEffect, useState, type ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { useStore } from 'zustand'

import { StartupTransitionContext } from '@/hooks/shell/useStartupTransition'
import { useAuthStore } from '@/store/useAuthStore'

import { createStartupTransition } from './startup-transition'

/** Mounted once, around everything that loads under a cover. */
export function StartupTransitionProvider({ children }: { children: ReactNode }) {
  const [{ state, followUser, ...operations }] = useState(createStartupTransition)
  const { phase, clockModalPending, covers } = useStore(state)
  const userId = useAuthStore(({ user }) => user?.id ?? null)
  useEffect(() => followUser(userId), [followUser, userId])

  return (
    <StartupTransitionContext
      value={{ ...operations, phase, clockModalPending, loadingScreenActive: covers > 0 }}
    >
      <View style={styles.white}>{children}</View>
    </StartupTransitionContext>
  )
}

const styles = StyleSheet.create({ white: { flex: 1, backgroundColor: '#FFFFFF' } })
