/*
 * Lists the account's passkeys and lets the owner add or remove them. The section shows a notice
 * where passkeys cannot be used, then the register button, then the list, which loads through a
 * query. A removal passes the owner guard, then a confirmation dialog, and only then starts the
 * delete mutation.
 */
import { Button } from '@/components/ui/Button'
import { confirm } from '@/components/ui/confirm'
import { EmptyState } from '@/components/ui/EmptyState'
import { LoadFailed, Waiting } from '@/components/ui/list/QueryView'
import { Notice } from '@/components/ui/Notice'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { useOwnerGuard } from '@/components/ui/usePermissionGuard'
import { useDeletePasskey, usePasskeys } from '@/hooks/queries/usePasskeys'
import { canUsePasskeys, type Passkey, PASSKEYS_UNAVAILABLE } from '@/services/domain/auth/passkeys'

import { RegisterPasskeyButton } from './RegisterPasskeyButton'

/** The account's passkeys, for a screen or a panel. */
export function PasskeysSection() {
  // The notice does not replace the list, so existing passkeys stay visible and removable where
  // none can be registered.
  return (
    <Section
      title="Sign in with passkeys"
      description="Register and manage passkeys for passwordless sign-in."
    >
      {!canUsePasskeys() && <Notice text={PASSKEYS_UNAVAILABLE} />}
      <RegisterPasskeyButton />
      <PasskeyList />
    </Section>
  )
}

function PasskeyList() {
  const { data: passkeys, isPending, isError, error, refetch } = usePasskeys()
  // Pending and error have to be ruled out first: only after both checks is `passkeys` certain to
  // be a list whose length can be read.
  if (isPending) return <Waiting text="Loading passkeys..." />
  if (isError) return <LoadFailed title="Failed to load passkeys." error={error} onRetry={refetch} />
  if (passkeys.length === 0) return <EmptyState iconName="key-outline" title="No passkeys registered yet." />
  return (
    <Section rows>
      {passkeys.map((passkey) => (
        <PasskeyRow key={passkey.id} passkey={passkey} />
      ))}
    </Section>
  )
}

/**
 * The last use wins over the creation date. A passkey with neither gets the fixed text, so the
 * subtitle is never empty.
 */
function describeUse({ last_used_at, created_at }: Passkey): string {
  if (last_used_at) return `Last used: ${new Date(last_used_at).toLocaleString()}`
  return created_at ? `Created: ${new Date(created_at).toLocaleString()}` : 'Registered passkey'
}

function PasskeyRow({ passkey }: { passkey: Passkey }) {
  const { mutate, isPending } = useDeletePasskey()
  const isForOwner = useOwnerGuard()
  const remove = async () => {
    // Checked before the dialog, so that nobody else is asked to confirm a removal that would not
    // happen.
    if (!isForOwner()) return
    const isSure = await confirm({
      title: 'Delete passkey',
      message: 'Are you sure you want to remove this passkey?',
      confirmText: 'Delete',
      isDestructive: true,
    })
    if (isSure) mutate(passkey.id)
  }
  return (
    <SettingRow
      title={passkey.friendly_name || 'Unnamed passkey'}
      subtitle={describeUse(passkey)}
      actions={
        <Button
          compact
          variant="danger"
          label={isPending ? 'Removing...' : 'Remove'}
          disabled={isPending}
          onPress={remove}
        />
      }
    />
  )
}
