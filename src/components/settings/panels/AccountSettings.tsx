import { RegisterPasskeyButton } from '@/components/auth/RegisterPasskeyButton'
import { ProfilePanel } from '@/components/profile/ProfilePanel'

export const AccountSettings = () => (
  <ProfilePanel
    extra={(isSaving) => <RegisterPasskeyButton variant="secondary" icon="key-outline" disabled={isSaving} />}
  />
)
