/*
 * Asks how to go on when the address of a sign-up is taken. The first question offers the sign-in,
 * and its cancel button leads to the second one about the reset link. `onClose` is called only
 * from there.
 */
import { useState } from 'react'

import { ConfirmationDialog } from '@/components/ui/ConfirmationDialog'

interface ExistingAccountDialogProps {
  email: string
  onSignIn: () => void
  onSendResetLink: () => void
  onClose: () => void
}

/** For a sign-up with an address that already has an account: two questions in one window. */
export function ExistingAccountDialog({
  email,
  onSignIn,
  onSendResetLink,
  onClose,
}: ExistingAccountDialogProps) {
  // Kept while the dialog is mounted, so the caller has to unmount it to begin with the first
  // question again.
  const [isResetting, setResetting] = useState(false)
  return isResetting ? (
    <ConfirmationDialog
      visible
      title="Reset Password"
      description="Send a password reset link to this email address?"
      highlightedText={email}
      confirmText="Send Reset Link"
      onCancel={onClose}
      onConfirm={onSendResetLink}
    />
  ) : (
    <ConfirmationDialog
      visible
      title="Account Already Exists"
      description={
        'An account with this email already exists in our database.\n\nWould you like to sign in or reset your password?'
      }
      highlightedText={email}
      cancelText="Reset Password"
      confirmText="Sign In"
      onCancel={() => setResetting(true)}
      onConfirm={onSignIn}
    />
  )
}
