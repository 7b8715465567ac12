import { useState } from 'react'

import { OwnerPasscodeSheet } from '@/components/team/OwnerPasscodeSheet'
import { Button } from '@/components/ui/Button'
import { Section } from '@/components/ui/screen/Section'
import { showToast } from '@/services/domain/app-functions'
import { useAuthStore } from '@/store/useAuthStore'

export function SecuritySettings() {
  const account = useAuthStore(({ user }) => user)
  const [isOpen, setOpen] = useState(false)
  return (
    <Section
      title="Owner passcode"
      description="The PIN that opens every register with the rights of the owner. A new one needs the password of the account, or a code that is mailed to its address."
    >
      <Button
        variant="secondary"
        icon="keypad-outline"
        label="Set a new passcode"
        onPress={() => setOpen(true)}
      />
      {isOpen && account && (
        <OwnerPasscodeSheet
          account={account}
          onClose={() => setOpen(false)}
          onChanged={() => {
            setOpen(false)
            showToast('The new owner passcode is set.')
          }}
        />
      )}
    </Section>
  )
}
