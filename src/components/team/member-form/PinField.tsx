/*
 * Edits a member's PIN, with an eye to show it and a button that asks for a free one. The PIN on
 * opening a new member's form and the one from the button come through the same request. A locked
 * PIN can be looked at but not changed; a hidden one is dots without an eye.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import type { UseFormReturn } from 'react-hook-form'

import { Button } from '@/components/ui/Button'
import { FormField } from '@/components/ui/form/FormField'
import { TextField } from '@/components/ui/form/TextField'
import { useGenerateUniquePin } from '@/hooks/queries/useTeamWrites'

import { HIDDEN_PIN } from '../pin'
import { PinEye } from '../PinEye'
import { type MemberFormValues, toPin, typePin } from './values'

interface PinFieldProps {
  form: UseFormReturn<MemberFormValues>
  /** Starts with a free PIN. */
  isNew: boolean
  isLocked: boolean
  isHidden: boolean
}

const SPACED = { letterSpacing: 2 }

export function PinField({ form, isNew, isLocked, isHidden }: PinFieldProps) {
  const request = useGenerateUniquePin()
  const [isInClear, setInClear] = useState(false)
  const generatePin = (shouldDirty: boolean) => {
    // Kept for the comparison when the answer comes: if the field was empty then and holds "73"
    // now, the generated PIN is dropped.
    const pinBefore = form.getValues('pin_code')
    request.mutate(undefined, {
      onSuccess(pin) {
        // Another PIN may have been typed meanwhile. Behind the dots, nobody would see it replaced.
        if (form.getValues('pin_code') === pinBefore) form.setValue('pin_code', toPin(pin), { shouldDirty })
      },
    })
  }

  /** Shows the new PIN: somebody who meant to press the eye would otherwise save one that nobody knows. */
  const replacePin = () => {
    setInClear(true)
    generatePin(true)
  }

  // `false` keeps the PIN that the form starts with from counting as an edit. The button passes
  // `true`, since there somebody asked for the change.
  const onOpen = useEffectEvent(() => isNew && generatePin(false))
  // `void` drops the result, because an effect may return nothing but a cleanup function.
  useEffect(() => void onOpen(), [])

  const isFixed = isLocked || isHidden
  const field = {
    label: 'Personal PIN',
    required: true,
    editable: !isFixed,
    style: SPACED,
    hint: isLocked
      ? 'The owner PIN is fixed and cannot be changed here. The owner sets a new one under Settings, Security.'
      : 'A 4-digit PIN used for clock in/out and POS sign-in. Must be unique across your team.',
    suffix: (
      <>
        {!isHidden && <PinEye isOpen={isInClear} onToggle={() => setInClear(!isInClear)} />}
        <Button
          compact
          variant="text"
          label={request.isPending ? '...' : 'Generate'}
          disabled={isFixed || request.isPending}
          onPress={replacePin}
        />
      </>
    ),
  }

  // This field is not bound to the form, so the dots cannot end up in `pin_code`, and the real PIN
  // is not handed to it.
  if (isHidden) return <TextField {...field} value={HIDDEN_PIN} />
  return (
    <FormField
      {...field}
      control={form.control}
      name="pin_code"
      placeholder="Enter 4-digit PIN"
      keyboardType="number-pad"
      secureTextEntry={!isInClear}
      autoComplete="off"
      importantForAutofill="no"
      selectTextOnFocus
      filter={typePin}
    />
  )
}
