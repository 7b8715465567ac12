import { useEffect } from 'react'

import type { BarcodeCameraProps } from '@/types/barcode'

import { askForPermissions } from './permissions.node'

const cameras = new Set<BarcodeCameraProps['onRead']>()

/** Tests call this to show something to the open camera. */
export function showToCamera(barcode: string, type = 'ean13'): void {
  for (const onRead of cameras) onRead({ barcode, type })
}

export async function askForCamera(): Promise<boolean> {
  return (await askForPermissions(['android.permission.CAMERA'])).length === 0
}

export function BarcodeCamera({ onRead }: BarcodeCameraProps) {
  useEffect(() => {
    cameras.add(onRead)
    return () => void cameras.delete(onRead)
  }, [onRead])
  return null
}
