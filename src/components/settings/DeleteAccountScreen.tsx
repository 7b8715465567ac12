import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { ConfirmationDialog } from '@/components/ui/ConfirmationDialog'
import { EmptyState } from '@/components/ui/EmptyState'
import { CheckRow } from '@/components/ui/form/CheckRow'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { useAuth } from '@/hooks/useAuth'
import { handleBack } from '@/services/domain/app-functions'
import { useIsBusinessOwnerMode } from '@/store/useTeamStore'

import { DeleteAccountReasons, requestAccountDeletion } from './account-help/account-deletion'

const TITLE = 'Delete Account'
const QUESTION = 'Are you sure you want to delete your account?'

export function DeleteAccountScreen() {
  const isOwner = useIsBusinessOwnerMode()
  return (
    <Screen title={TITLE} onBack={handleBack}>
      {isOwner ? (
        <DeletionRequest />
      ) : (
        <EmptyState
          iconName="lock-closed-outline"
          title="Access Restricted"
          subtitle="Only the business owner can delete the account."
        />
      )}
    </Screen>
  )
}

function DeletionRequest() {
  const { user } = useAuth()
  const [reason, setReason] = useState<string | null>(null)
  const [isAsking, setAsking] = useState(false)

  function request() {
    setAsking(false)
    if (user) void requestAccountDeletion(user, reason)
  }

  return (
    <Page>
      <Section rows title={TITLE} description={QUESTION}>
        {DeleteAccountReasons.map(({ value, label }) => (
          <CheckRow
            key={value}
            role="radio"
            title={label}
            isChecked={value === reason}
            onPress={() => setReason(value)}
          />
        ))}
      </Section>
      <Button variant="danger" label="Delete" onPress={() => setAsking(true)} />
      <ConfirmationDialog
        closesAtTap
        visible={isAsking}
        title={QUESTION}
        description="This action cannot be undone. Your account will be permanently deleted and you will not be able to recover it."
        confirmText="Delete"
        confirmButtonStyle="destructive"
        onCancel={() => setAsking(false)}
        onConfirm={request}
      />
    </Page>
  )
}
