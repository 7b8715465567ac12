import { useEffect, useEffectEvent } from 'react'
import { createStore, useStore } from 'zustand'

import { showFailure, showToast } from '@/services/domain/app-functions'
import { playRefusalSound } from '@/services/platform/device/sound'
import { resetAtSignOut } from '@/store/account-stores'

// Codes from a hardware scanner. Each goes into a sale, waits until it can, or is refused with a sound.

type Take = (code: string) => void

/** Those who hear the scanner, the newest last. */
const hearers = createStore(() => ({ all: [] as Take[] }))
/** The sale that can be added to now, if there is one. */
let intake: Take | null = null
const waiting: string[] = []
resetAtSignOut(() => waiting.splice(0))

export const useIsScannerHeard = (): boolean => useStore(hearers, ({ all }) => all.length > 0)

export const hearScan: Take = (code) => hearers.getState().all.at(-1)?.(code)

/** For a screen that scans are meant for, also while a modal lies over it. */
export function useScans(onScan: Take, isActive: boolean): void {
  const hear = useEffectEvent(onScan)
  useEffect(() => {
    if (!isActive) return
    const hearer: Take = (code) => hear(code)
    hearers.setState(({ all }) => ({ all: [...all, hearer] }))
    return () => hearers.setState(({ all }) => ({ all: all.filter((other) => other !== hearer) }))
  }, [isActive])
}

function openIntake(take: Take): () => void {
  intake = take
  for (const code of waiting.splice(0)) take(code)
  return () => {
    if (intake === take) intake = null
  }
}

/** While it is open, scans go into this sale, beginning with those that waited. */
export function useScanIntake(onScan: Take, isOpen: boolean): void {
  const take = useEffectEvent(onScan)
  useEffect(() => (isOpen ? openIntake((code) => take(code)) : undefined), [isOpen])
}

export const isIntakeOpen = (): boolean => intake !== null

/** False when it waits for the next sale that can be added to. */
export function takeScan(code: string): boolean {
  if (!intake) waiting.push(code)
  else intake(code)
  return intake !== null
}

export function takeScanLater(code: string): void {
  if (!takeScan(code)) showToast('Scanned. It is added when this is closed.')
}

/** A sound, for somebody who does not look at the screen, and a message that does not stop the next scan. */
export function refuseScan(reason: string): void {
  playRefusalSound()
  showFailure(reason)
}
