/*
 * Sends one salvage through the event bus twice and reads from the alert queue what the user is
 * told. Without a current user the news must wait until the initialization completes; with one it
 * is told at once, together with a request for a recovery.
 */
import '@test/register-settings'

import { updateCurrentUserId } from '@/services/platform/database/engine'
import { alertQueue, answerAlert } from '@/services/platform/device/alert-queue'
import { appEvents, deviceEvents } from '@/services/platform/events'
import { useAppStore } from '@/store/useAppStore'

import './core'

/**
 * `hours` is zero, so the message must leave clock entries out, and the single ticket takes the
 * singular.
 */
const replaced = {
  saved: { sales: 18, tickets: 1, hours: 0, changes: 2 },
  broken: [{ name: 'SALE-7', amount: 3000, made_at: '2026-01-05T10:00:00.000' }],
}

test('what was saved of a damaged file is told once the register is open, or at once when it is', () => {
  useAppStore.setState({ currencyCode: 'TZS', currencySymbol: 'TZS' })
  const recover = jest.fn()
  deviceEvents.on('app_reconnect_recovery_requested', recover)
  const takeAlerts = () => {
    const { alerts } = alertQueue.getState()
    for (const { id, buttons } of alerts) answerAlert(id, buttons[0]!)
    return alerts.map(({ message }) => message)
  }
  const open = () =>
    appEvents.emit('app_initialization_complete', { userId: 'ali', timestamp: 0, isResumeRecovery: false })

  appEvents.emit('DATABASE_REPLACED', replaced)
  expect(takeAlerts()).toEqual([])
  updateCurrentUserId('ali')
  open()
  const [message] = takeAlerts()
  expect(message).toContain('Saved of what was not sent yet: 18 sales, 1 ticket, 2 other changes.')
  expect(message).toMatch(/enter again:\nSALE-7, TZS\s3,000.00, 5 Jan, 10:00/)
  // Telling has removed the stored salvage, so a second completed initialization has nothing left
  // to say.
  open()
  expect(takeAlerts()).toEqual([])
  expect(recover).not.toHaveBeenCalled()

  appEvents.emit('DATABASE_REPLACED', replaced)
  expect(takeAlerts()).toEqual([message])
  expect(recover).toHaveBeenCalledTimes(1)
})
