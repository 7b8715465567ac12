/*
 * Gives a settings screen the state of the auto-reconnect service and the actions on it. Settings
 * are read once on mounting and again after a toggle, while events arrive through a listener for
 * as long as the screen is mounted. The printer list belongs to the caller: loadPrinters is called
 * whenever a reconnection or a status update may have changed it.
 */
import { useEffect, useEffectEvent, useState } from 'react'

import { ThermalPrinterService } from '@/services/domain/printing'
import {
  AutoReconnectService,
  type AutoReconnectSettings,
  type PrinterReconnectionEvent,
} from '@/services/domain/printing/auto-reconnect'
import { showAlert } from '@/services/platform/device/alert'

const KEPT_EVENTS = 5

export type AutoReconnect = ReturnType<typeof useAutoReconnect>

/**
 * Joins two sources: the settings are awaited, while isRunning is taken from the live status after
 * that.
 */
const readSettings = async () => ({
  ...(await AutoReconnectService.getSettings()),
  isRunning: AutoReconnectService.getStatus().isRunning,
})

async function describeStatus(): Promise<string> {
  const printers = await ThermalPrinterService.getSavedPrinters()
  // Gives an array of one line or none, so that an empty group leaves no bare heading. With only
  // Bar saved and connected, the text is 'Connected: Bar'.
  const listed = (words: string, isListed: boolean) => {
    const names = printers.filter(({ isConnected }) => isConnected === isListed).map(({ name }) => name)
    return names.length > 0 ? [`${words}: ${names.join(', ')}`] : []
  }
  return (
    [...listed('Connected', true), ...listed('Not connected', false)].join('\n') || 'No printers are saved.'
  )
}

/** The service's settings, null until they are read, and what it has done since the screen opened. */
export function useAutoReconnect(loadPrinters: () => Promise<void>) {
  const [settings, setSettings] = useState<(AutoReconnectSettings & { isRunning: boolean }) | null>(null)
  const [events, setEvents] = useState<PrinterReconnectionEvent[]>([])

  const handleReconnectionEvent = useEffectEvent((event: PrinterReconnectionEvent) => {
    // Newest first; a sixth event pushes out the oldest.
    setEvents((earlier) => [event, ...earlier].slice(0, KEPT_EVENTS))
    // An attempt has no outcome yet, so the list is reloaded only for the other statuses.
    if (event.status !== 'attempting') void loadPrinters()
  })

  useEffect(() => {
    void readSettings().then(setSettings)
    // Removal needs the very function that was added, hence the constant. The effect event behind
    // it sees the latest loadPrinters although the effect runs once.
    const listener = (event: PrinterReconnectionEvent) => handleReconnectionEvent(event)
    AutoReconnectService.addEventListener(listener)
    return () => AutoReconnectService.removeEventListener(listener)
  }, [])

  async function handleToggleAutoReconnect() {
    if (!settings) return
    const enabled = !settings.enabled
    await AutoReconnectService.updateSettings({ enabled })
    // The service only logs a failure, so the stored settings are read again.
    const stored = await readSettings()
    setSettings(stored)
    // Success is judged by what was stored, not by the call having returned.
    if (stored.enabled !== enabled) return showAlert('Error', 'Failed to update auto-reconnect settings')
    showAlert(
      `Auto-Reconnect ${enabled ? 'Enabled' : 'Disabled'}`,
      enabled
        ? 'The app will now automatically reconnect to your saved printers when they become available.'
        : "Auto-reconnect has been disabled. You'll need to manually reconnect printers.",
    )
  }

  function handleForceCheck() {
    showAlert('Checking Printers', 'Scanning for available saved printers...')
    return AutoReconnectService.forceCheck().catch(() =>
      showAlert('Error', 'Failed to check printer connections'),
    )
  }

  async function handleUpdateStatus() {
    try {
      await AutoReconnectService.updateAllPrinterStatus()
      // Runs after the update, so that both the list and the text below are read from fresh
      // statuses.
      await loadPrinters()
      showAlert('Printer Status', await describeStatus())
    } catch {
      showAlert('Error', 'Failed to update status')
    }
  }

  return { settings, events, handleToggleAutoReconnect, handleForceCheck, handleUpdateStatus }
}
