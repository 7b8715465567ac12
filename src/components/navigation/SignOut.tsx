import { useState, type ReactNode } from 'react'

import { FullScreenLoader } from '@/components/ui/FullScreenLoader'
import { useAuth } from '@/hooks/useAuth'
import { useIsOnline } from '@/hooks/useIsOnline'

import { confirmSignOut } from './confirm-sign-out'

/** Around the control that signs out. It covers the screen until the backend has answered. */
export function SignOut({ children }: { children: (leave: () => Promise<void>) => ReactNode }) {
  const { signOut } = useAuth()
  const isOnline = useIsOnline()
  const [isLeaving, setLeaving] = useState(false)

  const leave = async () => {
    if (!(await confirmSignOut())) return
    setLeaving(true)
    // It also clears the operator and the location. When it returns, the next user may already be signing in.
    await signOut()
    setLeaving(false)
  }

  return (
    <>
      {children(leave)}
      <FullScreenLoader
        visible={isLeaving}
        backgroundColor="#111827"
        step={isOnline ? 'Signing out. What was not sent yet is sent first...' : 'Signing out...'}
      />
    </>
  )
}
