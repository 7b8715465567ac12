/*
 * Converts a business profile between its stored shape and the flat text form of the wizard, and
 * decides what each field must satisfy. A stored profile enters through toForm and leaves through
 * toRecord, which nulls the address of a mobile business. In between, findErrors runs
 * validateField over a list of names, and that reads RULES. The functions hold no state: each
 * works on the form it is given, so rules can compare one field with another.
 */
import type { ProfileChanges } from '@/services/domain/profile-service'
import type { BusinessProfile } from '@/types/profile'

export const PHYSICAL = 'Physical location'
export const MOBILE = 'Mobile location'

/**
 * Spread over the form when the location becomes mobile, so that an address typed earlier doesn't
 * linger.
 */
export const NO_ADDRESS = { addressLine1: '', addressLine2: '', postalCode: '', city: '' }

/**
 * Empty text stands for a missing value, so inputs stay controlled. The three choices use ||
 * instead of ??, so a stored empty string also falls back to a default.
 */
export const toForm = (profile: BusinessProfile | null) => ({
  username: profile?.username ?? '',
  mobileNumber: profile?.mobile_number ?? '',
  businessName: profile?.business_name ?? '',
  businessType: profile?.business_type || 'Retail',
  locationType: profile?.location_type || PHYSICAL,
  addressLine1: profile?.address_line_1 ?? '',
  addressLine2: profile?.address_line_2 ?? '',
  postalCode: profile?.postal_code ?? '',
  city: profile?.city ?? '',
  country_id: profile?.country_id || 'TZ',
  ownerPasscode: '',
  ownerPasscodeConfirmation: '',
})

export type ProfileForm = ReturnType<typeof toForm>
export type FieldName = keyof ProfileForm
export type FormErrors = Partial<Record<FieldName, string>>

export function toRecord(form: ProfileForm): ProfileChanges {
  // The column gets null, not empty text, for a mobile business, whatever the form still holds.
  const ofAddress = (text: string) => (form.locationType === MOBILE ? null : text)
  return {
    username: form.username,
    mobile_number: form.mobileNumber,
    business_name: form.businessName,
    business_type: form.businessType,
    location_type: form.locationType,
    address_line_1: ofAddress(form.addressLine1),
    address_line_2: ofAddress(form.addressLine2),
    postal_code: ofAddress(form.postalCode),
    city: ofAddress(form.city),
    country_id: form.country_id,
  }
}

type Rule = [fails: (value: string, form: ProfileForm) => boolean, message: string]

const isBlank = (value: string) => !value.trim()
/**
 * The anchors matter: "12345" and "12a4" both count as no passcode.
 */
const isNoPasscode = (value: string) => !/^[0-9]{4}$/.test(value)
/**
 * A blank address breaks the rule at a physical location only, so the same slide passes untouched
 * for a mobile one.
 */
const lacksAddress: Rule[0] = (value, form) => form.locationType === PHYSICAL && isBlank(value)

/**
 * Order counts, as only the first broken rule is reported: a blank name is "required" before it is
 * too short.
 */
const RULES: Record<FieldName, Rule[]> = {
  username: [
    [isBlank, 'Full name is required'],
    [(name) => name.trim().length < 3, 'Name must be at least 3 characters'],
  ],
  mobileNumber: [
    [(number) => !number, 'Mobile number is required'],
    [(number) => /[^0-9]/.test(number), 'Mobile number should contain only numbers'],
    [({ length }) => length < 10 || length > 12, 'Mobile number should be 10-12 digits'],
  ],
  businessName: [[isBlank, 'Business name is required']],
  businessType: [[isBlank, 'Business type is required']],
  locationType: [[isBlank, 'Location type is required']],
  addressLine1: [[lacksAddress, 'Address line 1 is required']],
  addressLine2: [],
  postalCode: [[lacksAddress, 'Postal code is required']],
  city: [[lacksAddress, 'City is required']],
  country_id: [[isBlank, 'Country is required']],
  ownerPasscode: [[isNoPasscode, 'Passcode must be exactly 4 digits']],
  ownerPasscodeConfirmation: [
    [isNoPasscode, 'Confirm your 4-digit passcode'],
    [(repeated, form) => repeated !== form.ownerPasscode, 'Passcodes do not match'],
  ],
}

/** The message of the first rule that the field breaks. */
export const validateField = (name: FieldName, form: ProfileForm): string | undefined =>
  RULES[name].find(([fails]) => fails(form[name], form))?.[1]

/** Null when all of these fields pass. */
export function findErrors(names: readonly FieldName[], form: ProfileForm): FormErrors | null {
  // Passing fields stay in the list with undefined, so merging the result over older errors clears
  // their messages.
  const results = names.map((name) => [name, validateField(name, form)] as const)
  return results.some(([, message]) => message) ? Object.fromEntries(results) : null
}
