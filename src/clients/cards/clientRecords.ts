/*
 * Describes how a client's contacts, addresses and notes are read, and how the first two are
 * checked in forms. Each reader pairs a cache key that holds the client's id with a function that
 * fetches his rows. The row types are derived from those functions, so a change to a select list
 * reaches the types and whatever uses them. Contacts and addresses come in one request, notes in
 * pages.
 */
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { z } from '@/shared/zod'

/** What hangs on a client and is saved apart from him. */

export const contactsOf = (clientId: string) => ({
  queryKey: ['client_contacts', clientId],
  async queryFn() {
    const { data } = await backendClient
      .from('client_contacts')
      .select('id, full_name, role, email, phone, is_primary')
      .eq('client_id', clientId)
      .order('is_primary', { ascending: false })
      .order('full_name')
      .throwOnError()
    return data
  },
})

export type Contact = Awaited<ReturnType<ReturnType<typeof contactsOf>['queryFn']>>[number]

/**
 * The name is trimmed before its length is checked, so three spaces count as no name and are
 * refused.
 */
export const contactSchema = z.object({
  full_name: z.string().check(z.trim(), z.minLength(1, 'Name required')),
  role: z.string(),
  email: z.string().check(z.trim()),
  phone: z.string().check(z.trim()),
  is_primary: z.boolean(),
})

export const addressesOf = (clientId: string) => ({
  queryKey: ['client_addresses', clientId],
  async queryFn() {
    const { data } = await backendClient
      .from('client_addresses')
      .select(
        `id, address_type, line1, line2, city, province, postal_code, country, delivery_instructions, is_default`,
      )
      .eq('client_id', clientId)
      .order('address_type')
      .order('is_default', { ascending: false })
      .order('id')
      .throwOnError()
    return data
  },
})

export type Address = Awaited<ReturnType<ReturnType<typeof addressesOf>['queryFn']>>[number]

/** The country of an address that names none. */
export const HOME = 'ZA'

/**
 * Parsing rewrites the country: " NA " becomes "NA", and a blank one becomes HOME.
 */
export const addressSchema = z.object({
  address_type: z.string(),
  line1: z.string(),
  line2: z.string(),
  city: z.string(),
  province: z.string(),
  postal_code: z.string(),
  country: z.string().check(z.overwrite((country) => country.trim() || HOME)),
  delivery_instructions: z.string(),
  is_default: z.boolean(),
})

export const ADDRESS_TYPES = [
  { value: 'billing', label: 'Billing' },
  { value: 'delivery', label: 'Delivery' },
  { value: 'physical', label: 'Physical' },
  { value: 'postal', label: 'Postal' },
]

/**
 * Parts that are null or empty drop out together with their comma: "1 Main Rd", null and "Durban",
 * with nothing else filled in, give "1 Main Rd, Durban".
 */
export const addressText = ({ line1, line2, city, province, postal_code, country }: Address): string =>
  [line1, line2, city, province, postal_code, country].filter(Boolean).join(', ')

export const notesOf = (clientId: string) => ({
  queryKey: ['client_notes', clientId],
  // Notes may share a created_at, so the id settles their order. Without it a note could turn up
  // on two pages or on none.
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('client_notes')
        .select('id, body, created_at')
        .eq('client_id', clientId)
        .order('created_at', { ascending: false })
        .order('id')
        .range(from, to),
    ),
})
