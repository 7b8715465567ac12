/*
 * Runs Bluetooth discovery for the printer screens. On mount it initializes the service and loads
 * the paired devices, and a scan reloads these and appends what it finds. The raw list is kept in
 * state, while merging and scoring happen at each render. A ref records whether the hook is still
 * mounted, so that late results neither start a scan nor raise an alert after the user has left.
 */
import { useEffect, useRef, useState } from 'react'

import { BluetoothDeviceService as service } from '@/services/domain/printing/bluetooth'
import type { BluetoothDevice } from '@/services/domain/printing/bluetooth/devices'
import { showAlert } from '@/services/platform/device/alert'
import { printersUnavailableReason } from '@/services/platform/device/printer-support'

export const SCAN_SECONDS = 8

export const INITIALIZATION_FAILED = 'Failed to initialize Bluetooth. Please check permissions and try again.'
export const NOT_READY = 'Please wait for Bluetooth initialization to complete.'

export type BluetoothState = 'starting' | 'ready' | 'unavailable'
export type BluetoothScan = ReturnType<typeof useBluetoothScan>

/**
 * A failure here yields an empty list, so a scan can still go on without the paired devices.
 */
const listPairedDevices = () =>
  service.getPairedDevices().catch((error: unknown): BluetoothDevice[] => {
    console.error('[ConnectPrinter] Failed to load the paired devices:', error)
    return []
  })

/**
 * A refusal and a thrown error both end as false, so the caller needs no catch of its own.
 */
async function initializeBluetooth(): Promise<boolean> {
  try {
    if (await service.initialize()) return true
    showAlert('Bluetooth Error', INITIALIZATION_FAILED)
  } catch (error) {
    console.error('[ConnectPrinter] Failed to initialize Bluetooth:', error)
  }
  return false
}

/** Starts Bluetooth, and lists the paired devices followed by those that a scan finds. */
export function useBluetoothScan() {
  // Where printers are not supported, the state starts as unavailable and stays so, because the
  // effect below returns before it touches the service.
  const [bluetooth, setBluetooth] = useState<BluetoothState>(
    printersUnavailableReason ? 'unavailable' : 'starting',
  )
  const [found, setFound] = useState<BluetoothDevice[]>([])
  const [isScanning, setScanning] = useState(false)
  const isShown = useRef(false)

  useEffect(() => {
    if (printersUnavailableReason) return
    isShown.current = true
    void initializeBluetooth().then(async (isReady) => {
      // The list is set before the state turns ready. Scans are refused until then, so this first
      // list cannot overwrite the result of a scan.
      if (isReady) setFound(await listPairedDevices())
      setBluetooth(isReady ? 'ready' : 'unavailable')
    })
    return () => {
      isShown.current = false
      void service.stopScan()
    }
  }, [])

  async function ensureScanStopped() {
    setScanning(false)
    // Can be called at any time, as the service is asked first whether a scan runs. Connecting to
    // a device relies on this.
    if (service.isCurrentlyScanning()) await service.stopScan()
  }

  async function fail(title: string, message: string) {
    await ensureScanStopped()
    if (isShown.current) showAlert(title, message)
  }

  async function scan() {
    // Ends a scan that may still run in the service before a new one begins.
    await ensureScanStopped()
    setScanning(true)
    const paired = await listPairedDevices()
    // The screen may have closed during the wait. Its cleanup has then already stopped scanning,
    // and nothing would stop a scan started now.
    if (!isShown.current) return
    setFound(paired)
    const { success, devices, error } = await service.startScan(SCAN_SECONDS)
    setScanning(false)
    // Paired devices go in front, and one that the scan found as well is in the list twice until
    // deduplicateDevices runs below. If the scan fails, the paired ones set earlier stay.
    if (success) setFound([...paired, ...devices])
    else await fail('Scan Failed', error || 'Failed to start scanning for devices.')
  }

  /** Stops the scan that runs, else starts one. */
  function handleStartScan() {
    if (bluetooth !== 'ready') return showAlert('Bluetooth Not Ready', NOT_READY)
    if (isScanning) return void ensureScanStopped()
    // Catches what is thrown along the way. A scan that reports success as false has been handled
    // inside scan.
    scan().catch((error: unknown) => {
      console.error('[ConnectPrinter] Scan failed:', error)
      return fail('Error', 'Failed to scan for devices. Please try again.')
    })
  }

  const devices = service.annotateDevicesWithDetection(service.deduplicateDevices(found))
  const advice = service.findSearchAdvice()
  return { bluetooth, devices, advice, isScanning, handleStartScan, ensureScanStopped }
}
