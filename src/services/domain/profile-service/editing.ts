import type { ProfileChanges } from '@/services/domain/profile-service'
import { changeRecord } from '@/services/domain/shared/change-record'
import { requireConfirmedUserId } from '@/services/domain/shared/confirmed-user'
import { supabase } from '@/services/platform/supabase'
import { extensionOf, uploadFile } from '@/services/platform/uploads'
import type { PickedFile } from '@/types/files'
import { convertEdit, type Edit } from '@/utils/changes'
import { codeOf, isGone } from '@/utils/errors'

// The editors work on the backend's row alone. What these functions throw is in words for the user.

export interface ProfileDetails {
  username: string
  mobileNumber: string
  businessName: string
}

export interface EditableProfile {
  details: ProfileDetails
  logoPath: string | null
}

export class LogoUploadError extends Error {}

const logos = () => supabase.storage.from('pos')

export const logoAddressOf = (path: string): string => logos().getPublicUrl(path).data.publicUrl

export async function fetchProfileData(): Promise<EditableProfile> {
  const { data, error } = await supabase
    .from('profiles')
    .select('username, mobile_number, business_name, business_logo_path')
    .eq('id', await requireConfirmedUserId())
    .maybeSingle()
  if (error) throw new Error('Failed to load profile data', { cause: error })
  return {
    details: {
      username: data?.username ?? '',
      mobileNumber: data?.mobile_number ?? '',
      businessName: data?.business_name ?? '',
    },
    logoPath: data?.business_logo_path ?? null,
  }
}

/** Returns an error also when there was no row to change. */
const changeRow = (userId: string, columns: ProfileChanges) =>
  supabase
    .from('profiles')
    .update({ ...columns, updated_at: new Date().toISOString() })
    .eq('id', userId)
    .select('id')
    .single()

const toColumns = ({ username, mobileNumber, businessName }: Partial<ProfileDetails>): ProfileChanges => ({
  username,
  mobile_number: mobileNumber,
  business_name: businessName,
})

/** Leaves the logo out: an upload may be changing it at this moment. */
export async function saveProfileDetails(edit: Edit<ProfileDetails>): Promise<void> {
  const userId = await requireConfirmedUserId()
  try {
    await changeRecord('profiles', userId, convertEdit(edit, toColumns))
  } catch (cause) {
    if (isGone(cause)) throw cause
    // Other profiles cannot be read, so only the backend knows whether a name is taken.
    const isTaken = codeOf(cause) === '23505'
    throw new Error(
      isTaken ? 'Username already exists. Please choose another.' : 'Failed to update profile',
      {
        cause,
      },
    )
  }
}

async function uploadLogoToStorage(file: PickedFile, userId: string): Promise<string> {
  const extension = extensionOf(file.name, 'png').toLowerCase()
  const path = `business-logos/${userId}/${Date.now()}.${extension}`
  try {
    await uploadFile({ bucket: 'pos', path, file, contentType: `image/${extension}` })
    return path
  } catch (cause) {
    throw new LogoUploadError('Could not upload logo. Please try again.', { cause })
  }
}

/** Without a file the logo is removed. Returns the new path. The old picture goes last, when no row names it. */
export async function replaceLogo(oldPath: string | null, file: PickedFile | null): Promise<string | null> {
  const userId = await requireConfirmedUserId()
  const path = file && (await uploadLogoToStorage(file, userId))
  const { error } = await changeRow(userId, { business_logo_path: path })
  // The new picture stays: the change may have been stored and only its answer lost.
  if (error) throw new Error(`Failed to ${file ? 'update' : 'remove'} business logo`, { cause: error })
  if (oldPath) {
    const { error: removalError } = await logos().remove([oldPath])
    if (removalError) console.warn('[ProfileService] The previous logo stays in storage:', removalError)
  }
  return path
}
