import '@test/register-settings'

import type { AuthData } from '@/services/platform/offline-auth'

import { createOfflineSession } from './offline-session'

test('the session of an offline start lasts a day, also when the cached metadata is damaged', () => {
  const now = new Date('2026-01-01T08:00:00.900Z')
  const cached = { id: 'ali', user_metadata: '{', created_at: '2025', updated_at: '' } as AuthData
  expect(createOfflineSession(cached, now)).toMatchObject({
    access_token: 'imkyxrv-mttjq-mxyujmo',
    expires_at: Date.parse('2026-01-02T08:00:00Z') / 1000,
    user: { id: 'ali', user_metadata: {}, updated_at: '2025' },
  })
})
