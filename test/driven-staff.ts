/*
 * Plays what the staff does at a driven register, with the app's own services and stores. For each
 * order the clock is moved first, then activity is reported unless the register only hears of
 * something, and then the step is carried out. The keeper and the stores live as long as the
 * process, so steps build on earlier ones: a switch needs the user of a sign-in, and clocking out
 * needs a current session.
 */
import {
  finishLocationSwitch,
  type PendingLocationSwitch,
  prepareLocationLoad,
  requestLocationSwitch,
} from '@/services/app/location-switch'
import { createSessionKeeper } from '@/services/app/session/keeper'
import { teamService } from '@/services/domain/team-service'
import { clockInWithPin, leaveIfEndedElsewhere } from '@/services/domain/team-service/clock-in'
import { deviceEvents } from '@/services/platform/events'
import { kvStorage } from '@/services/platform/kv-storage'
import { notifyPosActivity } from '@/services/platform/pos-activity'
import { queryClient } from '@/services/platform/query-client'
import { supabase } from '@/services/platform/supabase'
import { useAuthStore } from '@/store/useAuthStore'
import { useLocationStore } from '@/store/useLocationStore'
import { useTeamStore } from '@/store/useTeamStore'

import { setClock } from './moved-clock'

export type StaffStep =
  | { step: 'sign in'; email: string; password: string; locationId: string }
  | { step: 'PIN'; pin: string }
  | { step: 'clock out' }
  /** Somebody uses the register, as for an order. */
  | { step: 'touch' }
  | { step: 'switch'; locationId: string }
  | { step: 'sign out' }
  /** What the register does when the clock's feed tells of a change elsewhere. Gives who works there then. */
  | { step: 'hear' }

/** What the staff does at a driven register, at an hour of the day that `dayStart` began. */
export type StaffOrder = StaffStep & { do: 'staff'; dayStart: number; hour: number }

/**
 * Signing in and signing out have to work with the same keeper, so there is one for the process.
 */
const keeper = createSessionKeeper({ queryClient, show: () => undefined, report: () => undefined })
let isStarted = false

async function signIn({ email, password, locationId }: Extract<StaffStep, { step: 'sign in' }>) {
  // The keeper is started once, and what it restores is awaited before the new sign-in, so that
  // the two do not overlap. The flag is set after that, so a failed start is tried again at the
  // next sign-in.
  if (!isStarted) await keeper.start().restored
  isStarted = true
  const { error } = await supabase.auth.signInWithPassword({ email, password })
  if (error) throw error
  // The user is read from the auth store right after this, so the keeper has to be done with the
  // sign-in.
  await keeper.settle()
  const { user } = useAuthStore.getState()
  await useLocationStore.getState().loadLocations(user!.id)
  // The state is fetched again, because one taken before the load could still hold the earlier
  // list of locations.
  const { locations, setCurrentLocation } = useLocationStore.getState()
  setCurrentLocation(locations.find(({ id }) => id === locationId)!)
  await teamService.getTeamMembers(locationId)
  await teamService.syncOfflineClockSessions()
}

/** What the cover does between two locations. */
async function switchTo(locationId: string) {
  const userId = useAuthStore.getState().user!.id
  let pending: PendingLocationSwitch | undefined
  // The switch is made known by an event. So the listener has to be there before the request, and
  // it stays until the request is done; without the event, `pending` would be undefined in the
  // calls below. Target and loaded location are the same, as nothing is rolled back.
  const stop = deviceEvents.on('location_switched', ({ newLocation, previousLocation = null }) => {
    const load = { targetLocationId: locationId, loadLocationId: locationId, rollingBack: false }
    pending = { ...load, targetLocation: newLocation!, previousLocation }
  })
  await requestLocationSwitch({ locationId, holdsTicket: false })
  stop()
  await prepareLocationLoad(pending!, userId)
  finishLocationSwitch(pending!)
}

export async function carryOutStaffOrder(order: StaffOrder): Promise<unknown> {
  // An hour has 3,600,000 ms, so hour 9.5 is 34,200,000 ms after `dayStart`.
  const time = order.dayStart + order.hour * 3_600_000
  // The same day may be played again. Without this, the register would see a clock that was turned back.
  if (time < Date.now()) kvStorage.remove('backend-clock')
  // Comes after the comparison, which needs the clock as it was before this step, and before the
  // step, which is to happen at the new time.
  setClock(time)
  // Hearing of a change elsewhere is not use of this register, so it must not count as activity.
  if (order.step !== 'hear') notifyPosActivity()
  switch (order.step) {
    case 'sign in':
      return signIn(order)
    case 'PIN': {
      const answer = await clockInWithPin(order.pin)
      // A refused PIN comes back as an answer. Thrown, it reaches the test as the error of the
      // order.
      if ('error' in answer) throw new Error(answer.error)
      return answer.member.preferred_name
    }
    case 'clock out':
      // The id comes from the current session, so the team context is emptied only afterwards.
      // With nobody clocked in, this throws.
      await teamService.clockOut(useTeamStore.getState().currentSession!.id)
      return useTeamStore.getState().setActiveTeamContext(null, null)
    case 'touch':
      return
    case 'switch':
      return switchTo(order.locationId)
    case 'sign out':
      return keeper.signOut()
    case 'hear':
      // The sessions are synced before the register checks whether its own has ended, and the
      // member is read last: null means that nobody is left at work.
      await teamService.syncOfflineClockSessions()
      await leaveIfEndedElsewhere()
      return useTeamStore.getState().currentTeamMember?.preferred_name ?? null
  }
}
