/*
 * Makes, lists and revokes the links by which somebody is invited to help with a stocktake, and
 * words the messages that carry them. A random token goes into the address while the table gets
 * only its SHA-256 digest, so an address can't be put together again from the stored row. The
 * message builders therefore need the address that createCountLink has returned.
 */
import { getPublicOrigin } from '@/auth/publicOrigin'
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { updateExpected } from '@/core/writes'
import { newId } from '@/shared/ids'
import type { Stocktake } from './stocktakes'

export const countLinksQuery = (stocktakeId: string) => ({
  queryKey: ['stocktake_count_links', stocktakeId],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('stocktake_count_links')
        .select(
          'id, recipient_name, recipient_contact, channel, pin, expires_at, revoked_at, last_used_at, created_at',
        )
        .eq('stocktake_id', stocktakeId)
        .order('created_at', { ascending: false })
        .order('id')
        .range(from, to),
    ),
})

export type CountLink = Awaited<ReturnType<ReturnType<typeof countLinksQuery>['queryFn']>>[number]

/**
 * The order decides: a revoked link stays 'revoked' after its expiry, and an expired one is no
 * longer 'in use' although it was used.
 */
export function linkStatus({ revoked_at, expires_at, last_used_at }: CountLink) {
  if (revoked_at) return 'revoked'
  if (new Date(expires_at).getTime() < Date.now()) return 'expired'
  return last_used_at ? 'in use' : 'active'
}

/**
 * Each byte gives two digits, 10 becoming '0a'; without the padding different bytes could give the
 * same text.
 */
const hex = (bytes: Uint8Array) => [...bytes].map((byte) => byte.toString(16).padStart(2, '0')).join('')

/**
 * 32 random bytes, written as 64 hex digits.
 */
const randomCountToken = () => hex(crypto.getRandomValues(new Uint8Array(32)))

const digestCountToken = async (token: string) =>
  hex(new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(token))))

/**
 * Gives 1000 to 9999, so there are always four digits. A draw from 63,000 to 65,535 is thrown away
 * and repeated; 62,999 leaves 8,999 and becomes 9999.
 */
function randomPin(): string {
  // The largest multiple of 9,000 that fits: beyond it some PINs would come up more often.
  const limit = 63_000
  let number: number
  do number = crypto.getRandomValues(new Uint16Array(1))[0]!
  while (number >= limit)
  return String(1000 + (number % 9000))
}

export interface NewCountLink {
  id: string
  /** Shown once: only the digest of what it holds is kept. */
  url: string
  pin: string | null
  recipient: string
  contact: string
}

interface Invited {
  recipient: string
  contact: string
  withPin: boolean
}

export async function createCountLink(
  { id, tenant_id, branch_id }: Stocktake,
  userId: string | undefined,
  invited: Invited,
): Promise<NewCountLink> {
  const token = randomCountToken()
  const link = {
    id: newId(),
    pin: invited.withPin ? randomPin() : null,
    recipient: invited.recipient.trim(),
    contact: invited.contact.trim(),
  }
  // Without throwOnError a refused insert would go unnoticed, and the caller would be given an
  // address that no row stands behind.
  await backendClient
    .from('stocktake_count_links')
    .insert({
      id: link.id,
      tenant_id,
      branch_id,
      stocktake_id: id,
      token_hash: await digestCountToken(token),
      recipient_name: link.recipient,
      recipient_contact: link.contact || null,
      channel: 'link',
      pin: link.pin,
      created_by: userId ?? null,
    })
    .throwOnError()
  return { ...link, url: `${getPublicOrigin()}/count/${token}` }
}

/**
 * Expects the link not to be revoked yet, so a second attempt doesn't overwrite the time of the
 * first.
 */
export const revokeCountLink = (id: string) =>
  updateExpected('stocktake_count_links', id, { revoked_at: null }, { revoked_at: new Date().toISOString() })

/**
 * Takes the address alone, so the PIN can't slip into this message either.
 */
export function whatsAppAddress({ stocktake_number, branches }: Stocktake, url: string): string {
  const text = `Please help count stock for ${branches?.name} (${stocktake_number}). Open: ${url}`
  return `https://wa.me/?text=${encodeURIComponent(text)}`
}

/** Without the PIN: whoever reads the mail would have both. */
export function mailAddress(stocktake: Stocktake, { recipient, url, pin }: NewCountLink): string {
  const { stocktake_number, branches } = stocktake
  // Mail addresses want CRLF between lines; encoding turns it into %0D%0A. The PIN is mentioned
  // only where the link has one.
  const body = [
    `Hi ${recipient},`,
    '',
    `Please help me count stock for ${branches?.name} (${stocktake_number}).`,
    '',
    'Open this link:',
    url,
    ...(pin ? ['', "I'll send you the PIN separately."] : []),
  ].join('\r\n')
  const subject = `Please help count stock — ${stocktake_number}`
  return `mailto:?subject=${encodeURIComponent(subject)}&body=${encodeURIComponent(body)}`
}
