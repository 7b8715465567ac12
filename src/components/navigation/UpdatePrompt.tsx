import { usePathname } from 'expo-router'
import { useEffect } from 'react'
import { createStore, useStore } from 'zustand'

import { AppUpdateModal } from '@/components/settings/AppUpdateModal'
import { useAppUpdate } from '@/hooks/queries/useAppUpdate'
import { useStartupTransition } from '@/hooks/shell/useStartupTransition'

/** Outlives the layout: the offer is made once in a run of the app. */
const offer = createStore<'not-made' | 'standing' | 'withdrawn'>(() => 'not-made')

function withdraw() {
  if (offer.getState() === 'standing') offer.setState('withdrawn')
}

/** Offers a newer release on the sale screen, while nothing else asks for the operator. */
export function UpdatePrompt({ isPinDue }: { isPinDue: boolean }) {
  const { latestRelease, isUpdateAvailable, installUpdate, ...update } = useAppUpdate(true)
  const { loadingScreenActive } = useStartupTransition()
  const isAllowed = usePathname() === '/' && !isPinDue && !loadingScreenActive
  const state = useStore(offer)

  useEffect(() => {
    if (state === 'not-made' && isUpdateAvailable && isAllowed) offer.setState('standing')
  }, [state, isUpdateAvailable, isAllowed])
  useEffect(() => withdraw, [])

  if (!latestRelease) return null
  return (
    <AppUpdateModal
      visible={state === 'standing' && isUpdateAvailable && isAllowed}
      installedVersion={update.installedVersion}
      latestVersion={latestRelease.version}
      isInstalling={update.isInstalling}
      downloadProgress={update.downloadProgress}
      onUpdateNow={installUpdate}
      onLater={withdraw}
    />
  )
}
