import { targetOf } from '@/backoffice/notifications/notifications'
import { backendClient } from '@/core/backendClient'
import { callServerFunction } from '@/core/serverFunctions'
import { newId } from '@/shared/ids'
import { z } from '@/shared/zod'
import type { RowOf } from '@/ui/dataTable/DataTable'

/** The log holds what came in, too. */
const SENT_BY_US = 'template_name.is.null,template_name.not.in.(inbound_email,inbound_reply)'

export const mailsSince = (since: string) => () =>
  backendClient
    .from('email_audit_log')
    .select('id, created_at, template_name, recipient_email, subject, status, provider, error_message')
    .gte('created_at', since)
    .or(SENT_BY_US)

export type LoggedMail = RowOf<ReturnType<typeof mailsSince>>

async function countMails(since: string, status?: string): Promise<number> {
  const mails = backendClient
    .from('email_audit_log')
    .select('id', { count: 'exact', head: true })
    .gte('created_at', since)
    .or(SENT_BY_US)
  const { count } = await (status ? mails.eq('status', status) : mails).throwOnError()
  return count ?? 0
}

export const mailFigures = (since: string) => ({
  queryKey: ['email_audit_log', 'figures', since],
  async queryFn() {
    const [total, sent, failed, bounced] = await Promise.all([
      countMails(since),
      countMails(since, 'sent'),
      countMails(since, 'failed'),
      countMails(since, 'bounced'),
    ])
    return { total, sent, failed, bounced }
  },
})

export const LONGEST_MESSAGE = 2_000

export const noticeSchema = z.object({
  title: z.string().check(z.trim(), z.minLength(1, 'Title is required'), z.maxLength(200)),
  body: z.string().check(z.trim(), z.maxLength(LONGEST_MESSAGE)),
  type: z.enum(['info', 'success', 'warning', 'error']),
  action_url: z.string().check(
    z.trim(),
    z.refine((url) => {
      const { to, href } = targetOf({ action_url: url })
      return !url || Boolean(to || href)
    }, 'Enter a page, such as /dashboard?tab=releases, or an address that begins with https://'),
  ),
})

type Notice = z.output<typeof noticeSchema>

/** Of notices whose answer was lost: sent again as it was, one reaches nobody twice. A corrected one is another. */
const unanswered = new Map<string, string>()

/** Gives how many people have it. */
export async function broadcast({ title, body, type, action_url }: Notice): Promise<number> {
  const notice = { title, body: body || undefined, type, action_url: action_url || undefined }
  const text = JSON.stringify(notice)
  const broadcastId = unanswered.get(text) ?? newId()
  unanswered.set(text, broadcastId)
  const { sent } = await callServerFunction(
    'broadcast-notification',
    { ...notice, broadcast_id: broadcastId, scope: 'all' },
    { fallback: 'Failed to send' },
  )
  unanswered.delete(text)
  return sent
}
