import { isValidEmail } from '@/services/domain/auth/accounts'
import { OWNER_RESERVED_PIN } from '@/services/domain/team-owner'
import { RESERVED_PIN_MESSAGE } from '@/services/domain/team-service/members'
import type { JobRole, TeamMember } from '@/types/team'

import { PIN_LENGTH } from '../pin'

export interface MemberFormValues {
  preferred_name: string
  last_name: string
  mobile_number: string
  email: string
  job_role_id: string
  department_id: string
  /** Missing in the device's copy of a member. A save then leaves the stored PIN as it is. */
  pin_code?: string
  /** Like `pin_code`. */
  location?: string
  location_id: string
  is_active: boolean
}

export const createInitialFormData = (): MemberFormValues & { pin_code: string } => ({
  preferred_name: '',
  last_name: '',
  mobile_number: '',
  email: '',
  job_role_id: '',
  department_id: '',
  pin_code: '',
  location: '',
  location_id: '',
  is_active: true,
})

export const toFormData = (member: TeamMember): MemberFormValues => ({
  preferred_name: member.preferred_name ?? '',
  last_name: member.last_name ?? '',
  mobile_number: member.mobile_number ?? '',
  email: member.email ?? '',
  job_role_id: member.job_role_id ?? '',
  department_id: member.department_id ?? '',
  pin_code: member.pin_code || undefined,
  location: member.location === null ? '' : member.location,
  location_id: member.location_id ?? '',
  is_active: member.is_active,
})

const digitsOf = (text: string) => text.replace(/\D/g, '')

export const toPin = (text: string) => digitsOf(text).slice(0, PIN_LENGTH)

/** The PIN after a key. A fifth digit begins a new PIN: behind the dots, nobody would see that it was dropped. */
export function typePin(typed: string, previous = ''): string {
  const digits = digitsOf(typed)
  const added = digits.length - previous.length
  if (previous.length < PIN_LENGTH || added <= 0) return toPin(typed)
  const start = [...previous].findIndex((digit, place) => digit !== digits[place])
  const caret = start < 0 ? previous.length : start
  return toPin(digits.slice(caret, caret + added))
}

const DEFAULT_ROLES = ['sales associate', 'sales', 'associate']

export const findDefaultRole = <Role extends Pick<JobRole, 'name'>>(roles: readonly Role[] = []) =>
  roles.find(({ name }) => DEFAULT_ROLES.includes(name.toLowerCase()))

function findPinProblem(pin: string, isOwnerRecord: boolean): string | null {
  if (!pin.trim()) return 'PIN code is required.'
  if (pin.length !== PIN_LENGTH) return 'PIN code must be exactly 4 digits.'
  return pin === OWNER_RESERVED_PIN && !isOwnerRecord ? RESERVED_PIN_MESSAGE : null
}

/** Why the member cannot be saved; null when it can. */
export function validateForm(values: MemberFormValues, isOwnerRecord: boolean): string | null {
  const { preferred_name, pin_code, email } = values
  if (!preferred_name.trim()) return 'Preferred name is required.'
  const pinProblem = pin_code !== undefined && findPinProblem(pin_code, isOwnerRecord)
  if (pinProblem) return pinProblem
  // The address is stored as typed, spaces included.
  const isEmailRight = !email || (email === email.trim() && isValidEmail(email))
  return isEmailRight ? null : 'Please enter a valid email address.'
}
