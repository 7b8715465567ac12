/*
 * Lets the owner of the signed-in account set a new passcode after proving the account by its
 * password or by a mailed code. The form holds the proof and the passcode typed twice; its field
 * rules run first, then the proof, trimmed, goes with the chosen means to the change made when the
 * sheet opened. Mailing a code is a step of its own that swaps the proof field and leaves the
 * passcodes as typed. Offline, both saving and mailing are blocked.
 */
import type { User } from '@supabase/supabase-js'
import { useState } from 'react'
import { useForm } from 'react-hook-form'

import { Button } from '@/components/ui/Button'
import { FormField } from '@/components/ui/form/FormField'
import { FormSheet } from '@/components/ui/form/FormSheet'
import { Label } from '@/components/ui/Label'
import { Notice } from '@/components/ui/Notice'
import { useIsOnline } from '@/hooks/useIsOnline'
import {
  createPasscodeChange,
  mailOwnerCode,
  type Means,
} from '@/services/domain/team-service/owner-passcode'
import { reasonOf } from '@/utils/errors'

import { toPin, typePin } from './member-form/values'
import { PIN_LENGTH } from './pin'

/**
 * Serves as the notice in the sheet and as the reason given for both blocked buttons.
 */
const NEEDS_NETWORK = 'A new passcode needs the network. Connect this device, then try again.'

/** What the device has stored must not fill the field in: whoever stands at the pad could then prove the account. */
const SECRET = { secureTextEntry: true, autoComplete: 'new-password', importantForAutofill: 'no' } as const
/**
 * Typing passes through `typePin` in both passcode fields, so the two texts compared have been
 * filtered alike.
 */
const PASSCODE = { ...SECRET, keyboardType: 'number-pad', filter: typePin } as const

interface OwnerPasscodeSheetProps {
  account: Pick<User, 'id' | 'email'>
  onClose: () => void
  /**
   * Called after a successful change, in place of `onClose`, so that the pad can tell of the new
   * passcode.
   */
  onChanged: () => void
}

/** Mounted only while it is open. Whoever proves the account gives its owner a new passcode, at the PIN pad too. */
export function OwnerPasscodeSheet({ account, onClose, onChanged }: OwnerPasscodeSheetProps) {
  const isOnline = useIsOnline()
  // `secret` holds whichever proof is asked for, the password or the code; `means` tells them
  // apart when it is saved.
  const form = useForm({ defaultValues: { secret: '', passcode: '', repeated: '' } })
  // Made once for each opening and kept across attempts, so that a second try goes through the
  // same change. Calling `createPasscodeChange` on every render would start over each time.
  const [change] = useState(() => createPasscodeChange(account))
  // Chooses between two fields for the same `secret`. Their keys differ, so React mounts a new
  // input instead of turning the hidden password field into the one for the code.
  const [means, setMeans] = useState<Means>('password')
  const [mailFailure, setMailFailure] = useState('')

  const mailCode = async () => {
    // Takes away the failure of an earlier attempt before a new one starts.
    setMailFailure('')
    try {
      // Has to succeed before anything changes. If it throws, the field shown and the text in it
      // stay as they are.
      await mailOwnerCode(account)
      // Empties the proof before the field changes; otherwise the password would appear as
      // readable text in the code field. When another code is mailed, it clears the previous one.
      form.resetField('secret')
      setMeans('code')
    } catch (error) {
      // Kept apart from the form's errors, since a failed mail does not stop the owner from saving
      // with the password.
      setMailFailure(reasonOf(error))
    }
  }

  return (
    <FormSheet
      form={form}
      title="New owner passcode"
      saveLabel="Set passcode"
      cannotSave={!isOnline && NEEDS_NETWORK}
      // A question could not be answered at the PIN pad, and there is little to lose.
      hasChanges={false}
      onSave={({ secret, passcode }) => change({ means, secret: secret.trim(), passcode })}
      onSaved={onChanged}
      onClose={onClose}
    >
      {!isOnline && <Notice tone="warning" text={NEEDS_NETWORK} />}
      <Label tone="muted">
        {`For the owner: show first that the account ${account.email} is yours. Staff get a new PIN under Team.`}
      </Label>
      {means === 'password' ? (
        <FormField
          {...SECRET}
          key="password"
          required
          control={form.control}
          name="secret"
          label="Account password"
          hint="The one you sign in with, not a PIN."
          autoCapitalize="none"
          rules={{ required: 'Enter the password of the account' }}
        />
      ) : (
        <FormField
          key="code"
          required
          control={form.control}
          name="secret"
          label="Code from the mail"
          hint={`It was sent to ${account.email}.`}
          keyboardType="number-pad"
          autoComplete="off"
          rules={{ required: 'Enter the code from the mail' }}
        />
      )}
      {mailFailure ? <Notice tone="danger" text={mailFailure} /> : null}
      <Button
        compact
        variant="text"
        label={means === 'password' ? 'Mail me a code instead' : 'Mail another code'}
        disabled={!isOnline && NEEDS_NETWORK}
        onPress={mailCode}
      />
      <FormField
        {...PASSCODE}
        required
        control={form.control}
        name="passcode"
        label="New passcode"
        hint="4 digits that your team cannot easily guess."
        rules={{
          // A rule gives true or the message to show. With 4 as the length, '123' comes out as
          // three digits and is refused.
          validate: (text) => toPin(text).length === PIN_LENGTH || 'Passcode must be exactly 4 digits',
        }}
      />
      <FormField
        {...PASSCODE}
        required
        control={form.control}
        name="repeated"
        label="Confirm new passcode"
        rules={{ validate: (text, { passcode }) => text === passcode || 'Passcodes do not match' }}
      />
    </FormSheet>
  )
}
