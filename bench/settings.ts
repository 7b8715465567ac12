// The app's stores open a client of the backend as they are loaded. Nothing here speaks to it.
Object.assign(globalThis, {
  REGISTER_SETTINGS: { supabaseUrl: 'http://127.0.0.1:9', supabaseAnonKey: 'unused' },
})
