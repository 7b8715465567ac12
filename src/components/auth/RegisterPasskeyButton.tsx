/*
 * Offers passkey registration behind the owner guard. Callers choose the look; the label and the
 * press handler are fixed here.
 */
import type { ComponentProps } from 'react'

import { Button } from '@/components/ui/Button'
import { useOwnerGuard } from '@/components/ui/usePermissionGuard'
import { useRegisterPasskey } from '@/hooks/queries/usePasskeys'
import { canUsePasskeys, PASSKEYS_UNAVAILABLE } from '@/services/domain/auth/passkeys'

type Look = Pick<ComponentProps<typeof Button>, 'variant' | 'icon' | 'disabled'>

/** For the owner only: a passkey signs in to the whole account, on any device. */
export function RegisterPasskeyButton({ disabled, ...look }: Look) {
  const isForOwner = useOwnerGuard()
  const { mutateAsync: register } = useRegisterPasskey()
  // `look` is spread first so that it cannot replace what follows. Without passkey support,
  // `disabled` carries the reason as text instead of a plain true.
  return (
    <Button
      {...look}
      label="Register passkey"
      disabled={disabled || (!canUsePasskeys() && PASSKEYS_UNAVAILABLE)}
      onPress={() => isForOwner() && register()}
    />
  )
}
