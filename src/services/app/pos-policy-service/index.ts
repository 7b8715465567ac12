import { toLocationPosPolicy } from '@/services/domain/pos-policy/policy-row'
import { secureStore } from '@/services/platform/device/secure-store'
import { supabase } from '@/services/platform/supabase'
import type { LocationPosPolicy, PosServerVerification } from '@/types/pos-policy'
import { parseJsonRecord } from '@/utils/json'

const policyKey = (userId: string, locationId: string) => `pos-runtime-policy_${userId}_${locationId}`
const verificationKey = (userId: string, locationId: string) =>
  `pos-server-verification_${userId}_${locationId}`

async function storePolicy(userId: string, locationId: string, policy: LocationPosPolicy) {
  await secureStore.setItem(policyKey(userId, locationId), JSON.stringify(policy))
  return policy
}

async function storeVerification(verification: PosServerVerification) {
  const { userId, locationId } = verification
  await secureStore.setItem(verificationKey(userId, locationId), JSON.stringify(verification))
  return verification
}

/** The policy as last fetched or changed on this device. */
export async function loadPersistedPosPolicy(userId: string, locationId: string): Promise<LocationPosPolicy> {
  const stored = parseJsonRecord(await secureStore.getItem(policyKey(userId, locationId)))
  return (stored as LocationPosPolicy | null) ?? toLocationPosPolicy(null)
}

export async function loadPosServerVerification(
  userId: string,
  locationId: string,
): Promise<PosServerVerification | null> {
  const stored = parseJsonRecord(await secureStore.getItem(verificationKey(userId, locationId)))
  return stored as PosServerVerification | null
}

export async function fetchLocationPosPolicy(userId: string, locationId: string): Promise<LocationPosPolicy> {
  const { data, error } = await supabase
    .from('location_pos_policies')
    .select('*')
    .eq('location_id', locationId)
    .maybeSingle()
  if (error) throw error
  return storePolicy(userId, locationId, toLocationPosPolicy(data))
}

export async function fetchLocationPosPolicies(
  userId: string,
  locationIds: string[],
): Promise<Map<string, LocationPosPolicy>> {
  if (!locationIds.length) return new Map()
  const { data, error } = await supabase
    .from('location_pos_policies')
    .select('*')
    .in('location_id', locationIds)
  if (error) throw error
  const rows = new Map(data.map((row) => [row.location_id, row]))
  const entries = locationIds.map(async (id) => {
    return [id, await storePolicy(userId, id, toLocationPosPolicy(rows.get(id)))] as const
  })
  return new Map(await Promise.all(entries))
}

interface PolicySwitch {
  userId: string
  locationId: string
  enabled: boolean
}

export async function setLocationPosPolicyEnabled({ userId, locationId, enabled }: PolicySwitch) {
  const { data, error } = await supabase
    .from('location_pos_policies')
    .upsert({ location_id: locationId, enabled, updated_by: userId }, { onConflict: 'location_id' })
    .select()
    .maybeSingle()
  if (error) throw error
  if (!data) throw new Error('POS policy update returned no data')
  return storePolicy(userId, locationId, toLocationPosPolicy(data))
}

/** The backend's clock, in epoch ms. */
export async function fetchPosServerTime(): Promise<number> {
  const { data, error } = await supabase.rpc('get_pos_server_time')
  if (error) throw error
  const serverNow = Date.parse(String(data))
  if (!Number.isFinite(serverNow)) throw new Error('Server returned an invalid verification timestamp')
  return serverNow
}

interface SeenServer {
  userId: string
  locationId: string
  policy: LocationPosPolicy
  /** Epoch ms by the backend's clock. */
  serverNow: number
}

export async function markPosServerVerified({
  userId,
  locationId,
  policy,
  serverNow,
}: SeenServer): Promise<PosServerVerification> {
  const verifiedLocalAt = Date.now()
  return storeVerification({
    userId,
    locationId,
    policyVersion: policy.version,
    lastServerVerifiedAt: serverNow,
    verifiedLocalAt,
    lastObservedAt: verifiedLocalAt,
    serverTimeOffsetMs: serverNow - verifiedLocalAt,
  })
}

/** Never lowers the time, so that a clock which was turned back is noticed. */
export const updatePosPolicyLastObservedAt = (
  verification: PosServerVerification,
): Promise<PosServerVerification> =>
  storeVerification({
    ...verification,
    lastObservedAt: Math.max(verification.lastObservedAt, Date.now()),
  })

export async function clearPosPolicyContext(userId: string, locationId: string): Promise<void> {
  await Promise.all([
    secureStore.removeItem(policyKey(userId, locationId)),
    secureStore.removeItem(verificationKey(userId, locationId)),
  ])
}
