/**
 * Everything that differs between installations. A value comes from the build's environment; the web server
 * may hand a browser newer ones in `REGISTER_SETTINGS`, so that one build serves any backend.
 */
interface Settings {
  supabaseUrl: string
  supabaseAnonKey: string
}

const served = (globalThis as { REGISTER_SETTINGS?: Partial<Settings> }).REGISTER_SETTINGS

export const settings: Settings = {
  // The bundler replaces each whole expression, so the names cannot be computed.
  supabaseUrl: process.env.EXPO_PUBLIC_SUPABASE_URL ?? '',
  supabaseAnonKey: process.env.EXPO_PUBLIC_SUPABASE_ANON_KEY ?? '',
  ...served,
}
