import type { ComponentProps } from 'react'

import { Button } from '@/components/ui/Button'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useRegisterPasskey } from '@/hooks/queries/usePasskeys'
import { canUsePasskeys, PASSKEYS_UNAVAILABLE } from '@/services/domain/auth/passkeys'

type Look = Pick<ComponentProps<typeof Button>, 'variant' | 'icon' | 'disabled'>

/** A passkey signs in to the whole account: reading the settings is not enough to add one. */
export function RegisterPasskeyButton({ disabled, ...look }: Look) {
  const may = usePermissionGuard('settings')
  const { mutateAsync: register } = useRegisterPasskey()
  return (
    <Button
      {...look}
      label="Register passkey"
      disabled={disabled || (!canUsePasskeys() && PASSKEYS_UNAVAILABLE)}
      onPress={() => may('update') && register()}
    />
  )
}
