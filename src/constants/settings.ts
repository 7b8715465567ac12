import { type GatewaySettings, gatewaySettings } from './gateway-settings'

/**
 * Everything that differs between installations. Values come from the build's environment. A web server can replace
 * them with `REGISTER_SETTINGS`, so that one build serves any backend.
 */
interface Settings extends GatewaySettings {
  supabaseUrl: string
  supabaseAnonKey: string
  /** A PIN that only the owner's own staff member may have. Null: no such PIN. */
  ownerReservedPin: string | null
  /** OAuth clients of the backend's Google sign-in. */
  googleWebClientId?: string
  googleIosClientId?: string
  /** Address of the business's web site, with its terms and passkey pages. Empty when there is none. */
  businessWebUrl: string
  /** Address of the Snippe API, when an account's gateway settings have none. */
  snippeApiUrl: string
  /** Where a customer or an owner finds help. Empty when there is none. */
  supportEmail: string
  supportPhone: string
  /** Address of the relay that delivers push notifications to kitchen displays. */
  pushRelayUrl: string
  /** The project that this build's push tokens belong to. */
  pushProjectId: string
  /** Addresses of product databases for barcodes. One without an address is not used. */
  openFoodFactsUrl: string
  upcLookupUrl: string
  /** The service that writes item descriptions. */
  geminiApiUrl: string
  geminiApiKey: string
  /** Where the pictures of flags come from. Without it they are emoji. */
  flagImageUrl: string
  /** Address of the API that publishes the Android app's updates. */
  releaseApiUrl: string
  performanceFeatures: typeof performanceFeatures
}

// The bundler replaces each `process.env.…` as a text, so the names cannot be computed.

const isOn = (setting?: string) => setting !== 'false'

/** On by default. */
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
  businessWebUrl: process.env.EXPO_PUBLIC_BUSINESS_WEB_URL ?? '',
  snippeApiUrl: process.env.EXPO_PUBLIC_SNIPPE_API_URL ?? '',
  pushRelayUrl: process.env.EXPO_PUBLIC_PUSH_RELAY_URL ?? '',
  pushProjectId: process.env.EXPO_PUBLIC_PUSH_PROJECT_ID ?? '',
  supportEmail: process.env.EXPO_PUBLIC_SUPPORT_EMAIL ?? '',
  supportPhone: process.env.EXPO_PUBLIC_SUPPORT_PHONE ?? '',
  ...gatewaySettings,
  openFoodFactsUrl: process.env.EXPO_PUBLIC_OPEN_FOOD_FACTS_URL ?? '',
  upcLookupUrl: process.env.EXPO_PUBLIC_UPC_LOOKUP_URL ?? '',
  geminiApiUrl: process.env.EXPO_PUBLIC_GEMINI_API_URL ?? '',
  geminiApiKey: process.env.EXPO_PUBLIC_GEMINI_API_KEY ?? '',
  flagImageUrl: process.env.EXPO_PUBLIC_FLAG_IMAGE_URL ?? '',
  releaseApiUrl: process.env.EXPO_PUBLIC_RELEASE_API_URL ?? '',
  performanceFeatures,
  ...served,
}
