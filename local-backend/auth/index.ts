import { json, type Context, type Service } from '../service'

export function createAuthService(_context: Context): Service {
  return async () => json({ message: 'Not there yet' }, 501)
}
