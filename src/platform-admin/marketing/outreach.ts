/*
 * Sends a message to chosen clients as an announcement in the app, as e-mail or both, and puts the
 * result into words. Each sending runs under an id that is kept until it succeeds, so that the
 * server can recognise a repeated attempt. The announcement goes first and the mails follow in
 * batches; the numbers of both are joined into one result, which outcomeText turns into sentences.
 */
import { backendClient } from '@/core/backendClient'
import { callServerFunction } from '@/core/serverFunctions'
import { newId } from '@/shared/ids'
import { count } from '@/shared/officeText'
import { z } from '@/shared/zod'
import type { Client } from './clients'

export const CHANNELS = [
  { value: 'inapp', label: 'In-app announcement' },
  { value: 'email', label: 'E-mail' },
  { value: 'both', label: 'Both' },
] as const

export type OutreachChannel = (typeof CHANNELS)[number]['value']

const NOTHING_WRITTEN = 'Add a title and message'

/**
 * Trimming comes before the length check, so a title of spaces alone is refused. The channels are
 * listed here and in CHANNELS; a new one belongs in both.
 */
export const outreachSchema = z.object({
  channel: z.enum(['inapp', 'email', 'both']),
  title: z.string().check(z.trim(), z.minLength(1, NOTHING_WRITTEN), z.maxLength(200)),
  message: z.string().check(z.trim(), z.minLength(1, NOTHING_WRITTEN), z.maxLength(10_000)),
})

type Outreach = z.output<typeof outreachSchema>

const idsOf = (clients: readonly Client[]) => clients.map(({ id }) => id)

/** How many of these clients have somebody who agreed to get such e-mails. */
export const wantingNews = (clients: readonly Client[]) => ({
  queryKey: ['profiles', 'wanting-news', idsOf(clients)],
  async queryFn() {
    const { data } = await backendClient
      .rpc('clients_wanting_news', { _clients: idsOf(clients) })
      .throwOnError()
    return data
  },
})

/** As many as the server takes at once. */
const CLIENTS_PER_REQUEST = 200

/**
 * 450 clients make three requests of 200, 200 and 50, all under one id. If one of them throws, the
 * earlier ones have gone out and their totals are lost; a new attempt starts again from the first
 * batch and relies on the id.
 */
async function mail(id: string, clients: readonly Client[], { title, message }: Outreach) {
  const total = { sent: 0, failed: 0 }
  for (let start = 0; start < clients.length; start += CLIENTS_PER_REQUEST) {
    const tenant_ids = idsOf(clients.slice(start, start + CLIENTS_PER_REQUEST))
    const { sent, failed } = await callServerFunction(
      'send-marketing-outreach',
      { id, kind: 'outreach', subject: title, message, tenant_ids },
      { fallback: 'Failed to send' },
    )
    total.sent += sent
    total.failed += failed
  }
  return total
}

/** Of what was not sent to the end. */
const unfinished = new Map<string, string>()

/** Sent again as it was, it goes out under the same id and reaches nobody twice. A corrected text is another. */
async function underOneId<Result>(text: string, send: (id: string) => Promise<Result>): Promise<Result> {
  // Kept in memory only, so a reload of the page forgets it and the same text then gets a new id.
  const id = unfinished.get(text) ?? newId()
  unfinished.set(text, id)
  const result = await send(id)
  // Reached only on success. When send throws, the entry stays for the next attempt.
  unfinished.delete(text)
  return result
}

export interface Reached {
  told: number
  sent: number
  failed: number
}

export function reachOut(clients: readonly Client[], outreach: Outreach): Promise<Reached> {
  const { channel, title, message } = outreach
  // The channel is no part of the key: somebody who sends to both, fails and then tries by e-mail
  // alone keeps the id.
  return underOneId(JSON.stringify([title, message, idsOf(clients)]), async (id) => {
    let told = 0
    if (channel !== 'email') {
      const { data } = await backendClient
        .rpc('announce_to_clients', { _id: id, _title: title, _message: message, _clients: idsOf(clients) })
        .throwOnError()
      told = data
    }
    const mails = channel === 'inapp' ? { sent: 0, failed: 0 } : await mail(id, clients, outreach)
    return { told, ...mails }
  })
}

export async function sendWelcome({ id: clientId, name }: Client): Promise<void> {
  const { sent } = await underOneId(`welcome ${clientId}`, (id) =>
    callServerFunction(
      'send-marketing-outreach',
      {
        id,
        kind: 'welcome',
        tenant_ids: [clientId],
        subject: `Welcome to Tillora, ${name}!`,
        message: `Hi ${name},\n\nThanks for joining Tillora. We're here if you need anything getting set up — just reply to this email.`,
      },
      { fallback: 'Failed to send email' },
    ),
  )
  // The request itself succeeded here, so its id is already forgotten and another try gets a new
  // one.
  if (sent === 0) throw new Error('Email failed to send')
}

const counted = (number: number, one: string, many: string) => `${count(number)} ${number === 1 ? one : many}`

export const clientsText = (number: number) => counted(number, 'client', 'clients')

/** What has become of it. Nothing that was sent is no success. */
export function outcomeText({ told, sent, failed }: Reached, channel: OutreachChannel): string {
  // Sentences that don't apply are false and drop out. For both channels with told 3, sent 2 and
  // failed 1 it gives "Announced to 3 people. Sent 2, failed 1. Check Email Inbox for details."
  return [
    channel !== 'email' && `Announced to ${counted(told, 'person', 'people')}.`,
    channel !== 'inapp' && sent + failed === 0 && 'No email addresses on selected clients.',
    channel !== 'inapp' &&
      sent > 0 &&
      failed === 0 &&
      `Email sent to ${counted(sent, 'recipient', 'recipients')}.`,
    failed > 0 && `Sent ${count(sent)}, failed ${count(failed)}. Check Email Inbox for details.`,
  ]
    .filter(Boolean)
    .join(' ')
}
