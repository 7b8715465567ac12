import { useEffect, useEffectEvent } from 'react'
import { createStore, useStore } from 'zustand'

import { showFailure, showToast } from '@/services/domain/app-functions'
import { playRefusalSound } from '@/services/platform/device/sound'
import { resetAtSignOut } from '@/store/account-stores'

// Codes from a hardware scanner. Each goes into a sale, waits until it can, or is refused with a sound.

type OnScan = (code: string) => void

/** The screens that listen to the scanner. Only the newest, the last one, gets the codes. */
const listeners = createStore(() => ({ all: [] as OnScan[] }))
/** Adds a code to the sale on the screen. Null while there is none, or something covers it. */
let addToSale: OnScan | null = null
const waiting: string[] = []
resetAtSignOut(() => waiting.splice(0))

export const useIsScannerHeard = (): boolean => useStore(listeners, ({ all }) => all.length > 0)

export const deliverScan: OnScan = (code) => listeners.getState().all.at(-1)?.(code)

/** Gets the scanner's codes for a screen, also while a modal lies over it. */
export function useScans(onScan: OnScan, isActive: boolean): void {
  const handle = useEffectEvent(onScan)
  useEffect(() => {
    if (!isActive) return
    const listener: OnScan = (code) => handle(code)
    listeners.setState(({ all }) => ({ all: [...all, listener] }))
    return () => listeners.setState(({ all }) => ({ all: all.filter((other) => other !== listener) }))
  }, [isActive])
}

function openSale(add: OnScan): () => void {
  addToSale = add
  for (const code of waiting.splice(0)) add(code)
  return () => {
    if (addToSale === add) addToSale = null
  }
}

/** While it is open, `addScan` adds to this sale, beginning with the codes that waited. */
export function useSaleScans(onScan: OnScan, isOpen: boolean): void {
  const add = useEffectEvent(onScan)
  useEffect(() => (isOpen ? openSale((code) => add(code)) : undefined), [isOpen])
}

export const canAddScans = (): boolean => addToSale !== null

/** Adds the code to the open sale. False when none is open: the code then waits for the next one. */
export function addScan(code: string): boolean {
  if (!addToSale) waiting.push(code)
  else addToSale(code)
  return addToSale !== null
}

export function addScanLater(code: string): void {
  if (!addScan(code)) showToast('Scanned. It is added when this is closed.')
}

/** A sound, for somebody who does not look at the screen, and a message that does not stop the next scan. */
export function refuseScan(reason: string): void {
  playRefusalSound()
  showFailure(reason)
}
