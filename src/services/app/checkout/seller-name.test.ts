/*
 * Stores a payment on this device and checks whose name its receipt gets. Two cached team members
 * play the seller and the operator, and each case changes who is stored on the payment and who is
 * at the register.
 */
import '@test/register-settings'

import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { updateCurrentUserId } from '@/services/platform/database/engine'
import { insertPayment } from '@/services/platform/database/offline-payments'
import { writeTransaction } from '@/services/platform/database/transaction'
import { useTeamStore } from '@/store/useTeamStore'

import { aPayment } from '@test/sales'
import { aMember } from '@test/team'
import { resolvePaymentServerName } from './seller-name'

const asha = aMember({ preferred_name: 'Asha', last_name: 'Juma' })
/**
 * Has no last name, so the expected 'Bea' also shows that nothing is appended for the missing
 * part.
 */
const bea = aMember({ preferred_name: 'Bea', last_name: null, business_owner_id: asha.business_owner_id })

beforeAll(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  updateCurrentUserId(asha.business_owner_id)
  await teamSyncService.cacheTeamMembers([asha, bea])
})

// No cached member has the id 'gone', so that case falls back on the operator. With neither seller
// nor operator the name is an empty string.
test.each([
  { why: 'who sold it', seller: bea.id, operator: asha, name: 'Bea' },
  { why: 'the operator, when nobody sold it', seller: null, operator: asha, name: 'Asha Juma' },
  { why: 'the operator, when the seller is unknown', seller: 'gone', operator: asha, name: 'Asha Juma' },
  { why: 'nobody', seller: null, operator: null, name: '' },
])('a receipt names $why', async ({ seller, operator, name }) => {
  useTeamStore.setState({ currentTeamMember: operator })
  const sale = aPayment({ team_member_id: seller, user_id: asha.business_owner_id })
  const id = await writeTransaction((tx) => insertPayment(tx, sale))
  expect(await resolvePaymentServerName({ id, reference: sale.reference, isLocal: true })).toBe(name)
})
