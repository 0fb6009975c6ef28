import { backendClient } from '@/core/backendClient'
import { ACCEPTED_DOCUMENTS } from '@/core/site/acceptedDocuments'
import { reachedRow } from '@/core/writes'

export async function readLegalConsents(userId: string) {
  const [{ data: profile }, { data: acceptances }] = await Promise.all([
    backendClient
      .from('profiles')
      .select(
        'terms_accepted_at, terms_version, popia_accepted_at, popia_version, marketing_consent, marketing_consent_at, marketing_consent_version',
      )
      .eq('id', userId)
      .single()
      .throwOnError(),
    backendClient
      .from('legal_acceptances')
      .select('*')
      .eq('user_id', userId)
      .order('accepted_at', { ascending: false })
      .throwOnError(),
  ])
  return { profile, acceptances }
}

export type Acceptance = Awaited<ReturnType<typeof readLegalConsents>>['acceptances'][number]

/** The backend ends the records of it too. */
export async function withdrawMarketingConsent(userId: string): Promise<void> {
  const { data } = await backendClient
    .from('profiles')
    .update({ marketing_consent: false })
    .eq('id', userId)
    .select('id')
    .throwOnError()
  reachedRow(data)
}

interface AcceptedDocument {
  name: string
  path?: string
}

/** A record may name what is no longer asked for. */
export const documentOf = (type: string): AcceptedDocument =>
  (ACCEPTED_DOCUMENTS as Partial<Record<string, AcceptedDocument>>)[type] ?? { name: type }

/** Enough of a digest to compare two by eye. */
export const shortenHash = (hash: string | null): string =>
  hash ? `${hash.slice(0, 12)}…${hash.slice(-6)}` : '—'

/** Browsers also name those that they want to pass for, so the order matters. */
const BROWSERS = { 'Edg/': 'Edge', 'Chrome/': 'Chrome', 'Firefox/': 'Firefox', 'Safari/': 'Safari' }

export function browserNameFromUserAgent(userAgent: string | null): string {
  if (!userAgent) return '—'
  return Object.entries(BROWSERS).find(([mark]) => userAgent.includes(mark))?.[1] ?? 'Other'
}
