import { useState } from 'react'

import type { Country } from '@/constants/countries'
import type { BusinessProfile } from '@/types/profile'

import {
  type FieldName,
  findErrors,
  type FormErrors,
  MOBILE,
  NO_ADDRESS,
  type ProfileForm,
  toForm,
} from './profile-form'

const MOST_DIGITS: Partial<Record<FieldName, number>> = {
  mobileNumber: 12,
  ownerPasscode: 4,
  ownerPasscodeConfirmation: 4,
}

export type WizardForm = ReturnType<typeof useWizardForm>

/** The entries of all slides. A message comes when a slide is checked, and goes when its field is changed. */
export function useWizardForm(stored: BusinessProfile | null) {
  const [values, setValues] = useState(() => toForm(stored))
  const [errors, setErrors] = useState<FormErrors>({})

  function change(changes: Partial<ProfileForm>) {
    const isOutdated = (name: string) =>
      name in changes || (name === 'ownerPasscodeConfirmation' && 'ownerPasscode' in changes)
    setValues((previous) => ({ ...previous, ...changes }))
    setErrors((previous) =>
      Object.fromEntries(Object.entries(previous).filter(([name]) => !isOutdated(name))),
    )
  }

  return {
    values,
    errors,

    /** The props of a field's input. */
    bind: (name: FieldName) => ({
      value: values[name],
      error: errors[name],
      onChangeText(typed: string) {
        // Not `maxLength`: it would cut a pasted "+255 754 210 336" before its spaces are gone.
        const most = MOST_DIGITS[name]
        change({ [name]: most ? typed.replace(/[^0-9]/g, '').slice(0, most) : typed })
      },
    }),

    selectBusinessType: (businessType: string) => change({ businessType }),
    selectLocationType: (locationType: string) =>
      change({ locationType, ...(locationType === MOBILE && NO_ADDRESS) }),
    handleCountrySelect: ({ id }: Country) => change({ country_id: id }),

    /** Whether these fields pass. When not, they show why. */
    check(names: FieldName[]): boolean {
      const found = findErrors(names, values)
      if (found) setErrors((previous) => ({ ...previous, ...found }))
      return found === null
    },
  }
}
