import { queryKeys } from '@/services/platform/query-keys'
import type { ListedTicket } from '@/types/ticket'

import { statusFieldsOf, updateStatusInList } from './list-patches'

const { tickets } = queryKeys
const NOON = '2025-03-01T12:00:00.000Z'

test.each([
  { status: 'completed', key: tickets.byStatus('active'), left: [] },
  {
    status: 'completed',
    key: tickets.byAssignee('ada'),
    left: [{ status: 'completed', completed_at: NOON }],
  },
  { status: 'active', key: tickets.byStatus('active'), left: [{ status: 'active', completed_at: null }] },
  { status: 'void', key: tickets.byStatus('void'), left: [] },
  { status: 'voided', key: tickets.list(), left: [] },
] as const)('a ticket that becomes $status in $key', ({ status, key, left }) => {
  const list = [{ id: 'a', completed_at: 'earlier' } as ListedTicket]
  expect(updateStatusInList(list, key, ['a'], statusFieldsOf(status, NOON))).toMatchObject(left)
})
