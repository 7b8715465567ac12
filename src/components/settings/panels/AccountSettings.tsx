import { ProfilePanel } from '@/components/profile/ProfilePanel'
import { Button } from '@/components/ui/Button'
import { useRegisterPasskey } from '@/hooks/queries/usePasskeys'
import { canUsePasskeys, PASSKEYS_UNAVAILABLE } from '@/services/domain/auth/passkeys'

export function AccountSettings() {
  const register = useRegisterPasskey()
  return (
    <ProfilePanel
      extra={(isSaving) => (
        <Button
          variant="secondary"
          icon="key-outline"
          label="Register passkey"
          loading={register.isPending}
          disabled={isSaving || (!canUsePasskeys() && PASSKEYS_UNAVAILABLE)}
          onPress={() => register.mutate()}
        />
      )}
    />
  )
}
