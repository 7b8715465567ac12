import { router } from 'expo-router'

import { SignOut } from '@/components/navigation/SignOut'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'

/** The end of a phone's list. */
export function AccountRows({ isRestricted }: { isRestricted: boolean }) {
  return (
    <Section rows>
      <SignOut>{(leave) => <SettingRow title="Logout" onPress={leave} />}</SignOut>
      {!isRestricted && (
        <SettingRow
          title="Delete Account"
          tone="danger"
          onPress={() => router.push('/(auth)/(tabs)/settings/delete-account')}
        />
      )}
    </Section>
  )
}
