import { getCurrentUserId } from '@/services/platform/database/records'
import { createTaskQueue } from '@/services/platform/device/task-queue'
import { isDeviceOnline, mayDeviceBeOnline } from '@/services/platform/online'

import { sendClockEvents, sendClockSessions, sendShiftLogs } from './send-clock-data'
import * as clock from './clock-records'
import { log } from './diagnostics'
import * as directory from './directory-copies'
import { cleanupSyncedRecords, pullDirectory } from './maintenance'
import * as members from './member-copies'

/** What this device keeps of the staff: copies of who they are, and the clock data that the backend has yet to get. */
export class TeamSyncService {
  private static instance?: TeamSyncService

  static getInstance(): TeamSyncService {
    return (TeamSyncService.instance ??= new TeamSyncService())
  }

  private readonly syncQueue = createTaskQueue()
  private readonly waitingSends = new Map<string, Promise<number>>()
  private clockSyncTimer: ReturnType<typeof setTimeout> | null = null

  // Copies of the backend's staff list

  cacheJobRoles = directory.cacheJobRoles
  replaceJobRoles = directory.replaceJobRoles
  getCachedJobRoles = directory.getCachedJobRoles
  cacheTeamMembers = members.cacheTeamMembers
  replaceTeamMembers = members.replaceTeamMembers
  getCachedTeamMembers = members.getCachedTeamMembers
  getCachedTeamMemberById = members.getCachedTeamMemberById
  getCachedTeamMemberByPin = members.getCachedTeamMemberByPin
  removeCachedTeamMember = members.removeCachedTeamMember
  removeCachedTeamMemberByPin = members.removeCachedTeamMemberByPin
  hydrateCachedTeamMember = members.hydrateCachedTeamMember
  cacheShifts = directory.cacheShifts
  getCachedShifts = directory.getCachedShifts

  // Clock data

  createOfflineClockSession = clock.createOfflineClockSession
  updateOfflineClockSession = clock.updateOfflineClockSession
  noteSeen = clock.noteSeen
  getActiveOfflineClockSession = clock.getActiveOfflineClockSession
  getOfflineClockSessionById = clock.getOfflineClockSessionById
  createOfflineShiftLog = clock.createOfflineShiftLog
  updateOfflineShiftLog = clock.updateOfflineShiftLog
  getActiveOfflineShiftLog = clock.getActiveOfflineShiftLog
  queueClockEvent = clock.queueClockEvent
  getPendingSyncCount = clock.getPendingSyncCount

  // Sending the clock data

  syncPendingClockEvents = () => this.sendInTurn('clock event', sendClockEvents)
  syncPendingClockSessions = () => this.sendInTurn('clock session', sendClockSessions)
  syncPendingShiftLogs = () => this.sendInTurn('shift log', sendShiftLogs)

  /** The others wait until the device knows whether it is online; this one tries before. */
  retryPendingClockSessions = () =>
    this.sendInTurn('fallback clock session', sendClockSessions, mayDeviceBeOnline)

  /** False as long as the device does not know. */
  isOnline = isDeviceOnline

  /** Sends after the delay, once for all who ask until then. */
  requestClockSync = (delayMs = 0): void => {
    if (this.clockSyncTimer) clearTimeout(this.clockSyncTimer)
    this.clockSyncTimer = setTimeout(() => {
      this.clockSyncTimer = null
      void this.sendAll()
    }, delayMs)
  }

  /** Sends the clock data, then renews the copies. */
  fullSync = async (): Promise<{ pulled: number; pushed: number }> => {
    const counts = { pulled: 0, pushed: 0 }
    try {
      const ownerId = (await this.isOnline()) && (await getCurrentUserId())
      if (!ownerId) return counts
      log('info', 'Starting full team data sync')
      counts.pushed = await this.sendAll()
      counts.pulled = await pullDirectory(ownerId)
      log('info', `Full sync complete: pulled ${counts.pulled}, pushed ${counts.pushed}`)
    } catch (error) {
      log('error', 'Error during full sync', error)
    }
    return counts
  }

  cleanupSyncedRecords = cleanupSyncedRecords

  private async sendAll(): Promise<number> {
    const events = await this.syncPendingClockEvents()
    const sessions = await this.syncPendingClockSessions()
    return events + sessions + (await this.syncPendingShiftLogs())
  }

  /**
   * One run at a time. A run that has not begun yet serves all who ask meanwhile: over a dead link, one run for each
   * clock-in would hold up the sales behind them for minutes.
   */
  private sendInTurn(name: string, send: () => Promise<number>, maySend = this.isOnline): Promise<number> {
    const waiting = this.waitingSends.get(name)
    if (waiting) return waiting
    const turn = this.syncQueue(async () => {
      this.waitingSends.delete(name)
      try {
        return (await maySend()) ? await send() : 0
      } catch (error) {
        log('error', `Error during ${name} sync`, error)
        return 0
      }
    })
    this.waitingSends.set(name, turn)
    return turn
  }
}

export const teamSyncService = TeamSyncService.getInstance()

/** Sends the clock data that waits on this device. */
export async function syncOfflineClockSessions(): Promise<void> {
  if (!(await mayDeviceBeOnline())) return
  await teamSyncService.syncPendingClockEvents()
  await teamSyncService.syncPendingClockSessions()
  await teamSyncService.syncPendingShiftLogs()
  await teamSyncService.retryPendingClockSessions()
}
