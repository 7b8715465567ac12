/**
 * Everything that differs between installations. A value comes from the build's environment; the web server
 * may hand a browser newer ones in `REGISTER_SETTINGS`, so that one build serves any backend.
 */
interface Settings {
  supabaseUrl: string
  supabaseAnonKey: string
  /** Only the business owner's own staff member may have it. Null matches no PIN. */
  ownerReservedPin: string | null
  /** OAuth clients of the backend's Google sign-in. */
  googleWebClientId?: string
  googleIosClientId?: string
  /** Address of the Snippe API, for accounts whose gateway settings name none. */
  snippeApiUrl: string
  performanceFeatures: typeof performanceFeatures
}

// The bundler replaces each whole expression `process.env.…`, so the names cannot be computed.

const isOn = (setting?: string) => setting !== 'false'

/** On, unless a setting is "false". */
const performanceFeatures = {
  fastStoreState: isOn(process.env.EXPO_PUBLIC_FAST_STORE_STATE),
  cartRecovery: isOn(process.env.EXPO_PUBLIC_CART_RECOVERY),
  checkoutRecovery: isOn(process.env.EXPO_PUBLIC_CHECKOUT_RECOVERY),
  catalogQueueSync: isOn(process.env.EXPO_PUBLIC_CATALOG_QUEUE_SYNC),
  bulkCatalogHydration: isOn(process.env.EXPO_PUBLIC_BULK_CATALOG_HYDRATION),
  canonicalCatalogCache: isOn(process.env.EXPO_PUBLIC_CANONICAL_CATALOG_CACHE),
  unifiedStartup: isOn(process.env.EXPO_PUBLIC_UNIFIED_STARTUP),
  slimTeamPersistence: isOn(process.env.EXPO_PUBLIC_SLIM_TEAM_PERSISTENCE),
  deltaCatalogSync: isOn(process.env.EXPO_PUBLIC_DELTA_CATALOG_SYNC),
}

const served = (globalThis as { REGISTER_SETTINGS?: Partial<Settings> }).REGISTER_SETTINGS

export const settings: Settings = {
  supabaseUrl: process.env.EXPO_PUBLIC_SUPABASE_URL ?? '',
  supabaseAnonKey: process.env.EXPO_PUBLIC_SUPABASE_ANON_KEY ?? '',
  ownerReservedPin: process.env.EXPO_PUBLIC_OWNER_RESERVED_PIN || null,
  googleWebClientId: process.env.EXPO_PUBLIC_GOOGLE_WEB_CLIENT_ID || undefined,
  googleIosClientId: process.env.EXPO_PUBLIC_GOOGLE_IOS_CLIENT_ID || undefined,
  snippeApiUrl: process.env.EXPO_PUBLIC_SNIPPE_API_URL ?? '',
  performanceFeatures,
  ...served,
}
