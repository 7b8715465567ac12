import { backend } from './backend'

// Import this file before anything of the app: the register's own client then speaks to the test backend.
Object.assign(globalThis, {
  REGISTER_SETTINGS: {
    supabaseUrl: backend.url,
    supabaseAnonKey: backend.anonKey,
    ownerReservedPin: '9990',
    pushProjectId: 'test-project',
  },
})
