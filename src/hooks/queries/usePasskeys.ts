import { useQuery } from '@tanstack/react-query'

import { useAuth } from '@/hooks/useAuth'
import { deletePasskey, listPasskeys, registerPasskey } from '@/services/domain/auth/passkeys'
import { showAlert } from '@/services/platform/device/alert'
import { queryKeys } from '@/services/platform/query-keys'
import { reasonOf } from '@/utils/errors'

import { useWrite } from './useWrite'

export function usePasskeys() {
  return useQuery({ queryKey: queryKeys.passkeys.all(), queryFn: listPasskeys, gcTime: 0, retry: false })
}

/** Tells how it ended, unless the user has left the web page. */
export function useRegisterPasskey() {
  const { createSessionFromUrl } = useAuth()
  return useWrite({
    write: () => registerPasskey({ onCallbackUrl: createSessionFromUrl }),
    refresh: ({ completed }) => (completed ? [queryKeys.passkeys.all()] : []),
    onDone: ({ completed }) => completed && showAlert('Success', 'Passkey registered successfully.'),
    onFailed: (error) => showAlert('Error', reasonOf(error, 'Failed to register passkey.')),
  })
}

export function useDeletePasskey() {
  return useWrite({
    write: deletePasskey,
    refresh: [queryKeys.passkeys.all()],
    onFailed: (error) => showAlert('Error', reasonOf(error, 'Failed to delete passkey.')),
  })
}
