/*
 * Reads and writes the rows of auth.users and turns them into the user object that the client
 * expects. Addresses pass through one parser that trims and lowers them, and lookups compare in
 * lower case. Writers return the updated row, so callers can go on with current data inside the
 * same transaction. A changed address waits in its own column until a code confirms it and it
 * replaces the old one.
 */
import type { Transaction } from '@electric-sql/pglite'

import { AuthError, invalid } from './errors'

export interface UserRow {
  id: string
  email: string
  /**
   * The wanted address while its confirmation is pending, otherwise null.
   */
  email_change: string | null
  /**
   * Null for an account that was made by a one-time code and has no password yet.
   */
  encrypted_password: string | null
  email_confirmed_at: Date | null
  raw_user_meta_data: Record<string, unknown>
  raw_app_meta_data: Record<string, unknown>
  last_sign_in_at: Date | null
  created_at: Date
  updated_at: Date
}

/** Addresses are stored in lower case, as the hosted service does. */
export function parseEmail(value: unknown): string {
  const email = typeof value === 'string' ? value.trim().toLowerCase() : ''
  // A value that is not a string became '' above and fails here as well.
  if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email))
    throw invalid('Unable to validate email address: invalid format')
  return email
}

export async function findUser(tx: Transaction, id: string): Promise<UserRow | null> {
  const { rows } = await tx.query<UserRow>('select * from auth.users where id = $1', [id])
  return rows[0] ?? null
}

export async function findUserByEmail(tx: Transaction, email: string): Promise<UserRow | null> {
  // Only the column is lowered, so the argument must already be in lower case, as parseEmail
  // returns it.
  const { rows } = await tx.query<UserRow>('select * from auth.users where lower(email) = $1', [email])
  return rows[0] ?? null
}

export async function createUser(
  tx: Transaction,
  user: { email: string; passwordHash: string | null; data: unknown },
): Promise<UserRow> {
  const { rows } = await tx.query<UserRow>(
    `insert into auth.users (email, encrypted_password, raw_user_meta_data, raw_app_meta_data)
     values ($1, $2, $3, '{"provider": "email", "providers": ["email"]}') returning *`,
    [user.email, user.passwordHash, user.data ?? {}],
  )
  return rows[0]!
}

export async function updateUser(
  tx: Transaction,
  id: string,
  change: { passwordHash?: string; emailChange?: string; data?: unknown },
): Promise<UserRow> {
  // A null parameter keeps the old value. Metadata is merged by top-level key and nulls are then
  // dropped: {a: 1, b: 2} changed by {b: null, c: 3} becomes {a: 1, c: 3}. A client can thus
  // delete a key by sending null.
  const { rows } = await tx.query<UserRow>(
    `update auth.users set
       encrypted_password = coalesce($2, encrypted_password),
       email_change = coalesce($3, email_change),
       raw_user_meta_data = jsonb_strip_nulls(raw_user_meta_data || coalesce($4::jsonb, '{}')),
       updated_at = now()
     where id = $1 returning *`,
    [id, change.passwordHash ?? null, change.emailChange ?? null, change.data ?? null],
  )
  return rows[0]!
}

/** Whoever used a mailed code owns its address. */
export async function confirmEmail(tx: Transaction, id: string): Promise<UserRow> {
  // The coalesce keeps the time of the first confirmation when a later code is used.
  const { rows } = await tx.query<UserRow>(
    `update auth.users set email_confirmed_at = coalesce(email_confirmed_at, now()) where id = $1 returning *`,
    [id],
  )
  return rows[0]!
}

export async function takeOverNewEmail(tx: Transaction, user: UserRow): Promise<UserRow> {
  // Somebody else may have registered the address after the change was requested, so it is looked
  // up again here.
  if (user.email_change && (await findUserByEmail(tx, user.email_change))) throw emailTaken()
  // In SQL the right-hand sides read the old row, so email gets the pending address although the
  // same statement clears it. The row must have a pending address, or email would be set to null.
  const { rows } = await tx.query<UserRow>(
    `update auth.users set email = email_change, email_change = null, email_confirmed_at = now(), updated_at = now()
     where id = $1 returning *`,
    [user.id],
  )
  return rows[0]!
}

export const emailTaken = () =>
  new AuthError(422, 'email_exists', 'A user with this email address has already been registered')

export function toUser(row: UserRow) {
  // Accounts have a single email identity, derived from the row, so it reuses the user's id.
  const identity = {
    identity_id: row.id,
    id: row.id,
    user_id: row.id,
    provider: 'email',
    identity_data: { email: row.email, email_verified: row.email_confirmed_at !== null, sub: row.id },
    last_sign_in_at: row.last_sign_in_at,
    created_at: row.created_at,
    updated_at: row.updated_at,
    email: row.email,
  }
  // Spreading null adds nothing, so an unset new_email, confirmation or last sign-in is absent
  // from the answer instead of null. The password hash is left out because fields are picked one
  // by one; spreading the row would expose it.
  return {
    id: row.id,
    aud: 'authenticated',
    role: 'authenticated',
    email: row.email,
    phone: '',
    ...(row.email_change && { new_email: row.email_change }),
    ...(row.email_confirmed_at && {
      email_confirmed_at: row.email_confirmed_at,
      confirmed_at: row.email_confirmed_at,
    }),
    ...(row.last_sign_in_at && { last_sign_in_at: row.last_sign_in_at }),
    app_metadata: row.raw_app_meta_data,
    user_metadata: row.raw_user_meta_data,
    identities: [identity],
    created_at: row.created_at,
    updated_at: row.updated_at,
    is_anonymous: false,
  }
}
