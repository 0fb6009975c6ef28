import { z } from 'zod'
import type { Sql } from '../db/database'
import { isDatabaseError } from '../db/database'
import { authError } from './errors'
import { hashPassword } from './passwords'

/** A sign-in account as the database holds it. The person's own data stands in `profiles`. */
export interface Account {
  id: string
  email: string | null
  phone: string | null
  encrypted_password: string | null
  email_confirmed_at: string | null
  last_sign_in_at: string | null
  banned_until: string | null
  raw_app_meta_data: Record<string, unknown>
  raw_user_meta_data: Record<string, unknown>
  created_at: string
  updated_at: string
}

/** The fields that the client library's administrator sends; what is left out stays as it is. */
export interface AccountChange {
  email?: string
  phone?: string
  password?: string
  /** A hash in place of the password, so that many accounts are made at once without waiting for each. */
  password_hash?: string
  email_confirm?: boolean
  user_metadata?: Record<string, unknown>
  app_metadata?: Record<string, unknown>
  /** A time such as "24h", or "none" to lift it. */
  ban_duration?: string
}

/** What the pages ask for at the least; the hosted service is set to the same. */
const SHORTEST_PASSWORD = 6

/** Mail servers take no longer ones. */
const emailAddress = z.email().max(254)

async function checkedHash(password: string): Promise<string> {
  if (password.length < SHORTEST_PASSWORD) {
    throw authError(422, 'weak_password', `Password should be at least ${SHORTEST_PASSWORD} characters.`, {
      weak_password: { reasons: ['length'] },
    })
  }
  return hashPassword(password)
}

export async function findAccount(
  sql: Sql,
  by: 'id' | 'email' | 'phone',
  value: string,
): Promise<Account | undefined> {
  const { rows } = await sql.query<Account>(`select * from auth.users where ${by} = $1`, [
    by === 'email' ? value.trim().toLowerCase() : value,
  ])
  return rows[0]
}

export async function listAccounts(sql: Sql, page: number, perPage: number) {
  const { rows } = await sql.query<Account>(
    'select * from auth.users order by created_at desc, id limit $1 offset $2',
    [perPage, (page - 1) * perPage],
  )
  const total = await sql.query<{ count: number }>('select count(*) from auth.users')
  return { accounts: rows, total: total.rows[0]!.count }
}

export async function createAccount(
  sql: Sql,
  { id, ...change }: AccountChange & { id?: string },
): Promise<Account> {
  if (!change.email && !change.phone) {
    throw authError(400, 'validation_failed', 'Cannot create a user without either an email or phone')
  }
  const { rows } = await sql.query<{ id: string }>(
    'insert into auth.users (id) values (coalesce($1::uuid, gen_random_uuid())) returning id',
    [id ?? null],
  )
  return changeAccount(sql, rows[0]!.id, change)
}

export async function changeAccount(sql: Sql, id: string, change: AccountChange): Promise<Account> {
  const email = change.email?.trim().toLowerCase()
  if (email !== undefined && !emailAddress.safeParse(email).success) {
    throw authError(400, 'validation_failed', 'Unable to validate email address: invalid format')
  }
  const hash = change.password === undefined ? change.password_hash : await checkedHash(change.password)
  try {
    const { rows } = await sql.query<Account>(
      `update auth.users set
         email = coalesce($2, email),
         phone = coalesce($3, phone),
         encrypted_password = coalesce($4, encrypted_password),
         email_confirmed_at = case when $5 then coalesce(email_confirmed_at, now()) else email_confirmed_at end,
         raw_user_meta_data = jsonb_strip_nulls(raw_user_meta_data || $6::jsonb),
         raw_app_meta_data = jsonb_strip_nulls(raw_app_meta_data || $7::jsonb),
         banned_until = case $8::text when '' then banned_until when 'none' then null
                                      else now() + $8::text::interval end,
         updated_at = now()
       where id = $1 returning *`,
      [
        id,
        email ?? null,
        change.phone?.replace(/^\+/, '') ?? null,
        hash ?? null,
        change.email_confirm ?? false,
        JSON.stringify(change.user_metadata ?? {}),
        JSON.stringify(change.app_metadata ?? {}),
        change.ban_duration ?? '',
      ],
    )
    if (!rows[0]) throw authError(404, 'user_not_found', 'User not found')
    return rows[0]
  } catch (error) {
    if (!isDatabaseError(error)) throw error
    if (error.code === '23505' && error.constraint?.includes('phone')) {
      throw authError(422, 'phone_exists', 'A user with this phone number has already been registered')
    }
    if (error.code === '23505') {
      throw authError(422, 'email_exists', 'A user with this email address has already been registered')
    }
    throw error
  }
}

export async function deleteAccount(sql: Sql, id: string): Promise<void> {
  const { affected } = await sql.query('delete from auth.users where id = $1', [id])
  if (affected === 0) throw authError(404, 'user_not_found', 'User not found')
}

/** The shape in which the client library knows a user. */
export function asUser(account: Account) {
  return {
    id: account.id,
    aud: 'authenticated',
    role: 'authenticated',
    email: account.email ?? '',
    phone: account.phone ?? '',
    email_confirmed_at: account.email_confirmed_at,
    confirmed_at: account.email_confirmed_at,
    last_sign_in_at: account.last_sign_in_at,
    banned_until: account.banned_until ?? undefined,
    app_metadata: { provider: 'email', providers: ['email'], ...account.raw_app_meta_data },
    user_metadata: account.raw_user_meta_data,
    identities: [],
    created_at: account.created_at,
    updated_at: account.updated_at,
    is_anonymous: false,
  }
}
