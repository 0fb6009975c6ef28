import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { groupBy } from '@/shared/groupBy'
import { scheduledReportName } from './scheduledReports'
import type { RecipientResult, Run } from './schedules'

const HOUR_MS = 3_600_000
const DAY_MS = 24 * HOUR_MS
/** Of which addresses are rated. */
const RATED_DAYS = 30

/** What became of each mail, as the sending service says it. A company sees its reports alone. */
export const deliveriesOf = (tenantId: string) => ({
  queryKey: ['email_audit_log', tenantId],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('email_audit_log')
        .select('id, recipient_email, resend_id, subject, status, error_message, template_name, created_at')
        .eq('tenant_id', tenantId)
        .gte('created_at', new Date(Date.now() - RATED_DAYS * DAY_MS).toISOString())
        .order('created_at', { ascending: false })
        .order('id')
        .range(from, to),
    ),
})

export type Delivery = Awaited<ReturnType<ReturnType<typeof deliveriesOf>['queryFn']>>[number]

export interface Proof extends RecipientResult {
  id: string
  run_id: string
  /** Of the mail, as far as it is known. */
  subject: string
  report_key: string
  started_at: string
  /** When the sending service took it. */
  confirmed_at: string | undefined
}

/** A line for each address of each run, with what confirms it: the message itself, and no other of about the same time. */
export function proofsOf(runs: readonly Run[], deliveries: readonly Delivery[]): Proof[] {
  const confirmed = new Map(
    deliveries.filter(({ resend_id }) => resend_id).map((delivery) => [delivery.resend_id, delivery]),
  )
  return runs.flatMap(({ id, report_key, started_at, results }) =>
    results.map((result) => {
      const delivery = result.message_id ? confirmed.get(result.message_id) : undefined
      return {
        ...result,
        id: `${id} ${result.email}`,
        run_id: id,
        report_key,
        started_at,
        subject: delivery?.subject ?? scheduledReportName(report_key),
        confirmed_at: delivery?.created_at,
      }
    }),
  )
}

const TRIAGED = 5

/** The newest runs that some of their addresses have got and others haven't: there it is the address, and not the report. */
export const triageOf = (proofs: readonly Proof[]): Proof[][] =>
  [...groupBy(proofs, ({ run_id }) => run_id).values()]
    .filter(
      (run) => run.some(({ confirmed_at }) => confirmed_at) && !run.every(({ confirmed_at }) => confirmed_at),
    )
    .slice(0, TRIAGED)

/** The mails of the last hours that are called sent and stand in no log. */
export const gapsOf = (tenantId: string, hours: number) => ({
  queryKey: ['email_audit_log', 'gaps', tenantId, hours],
  async queryFn() {
    const { data } = await backendClient
      .rpc('bi_report_audit_gaps', { p_hours: hours, p_customer_id: tenantId })
      .throwOnError()
    return data
  },
})

/** Raises an alert for what was never confirmed, and says how much that is. */
export async function checkProofs(): Promise<number> {
  const { data } = await backendClient.rpc('bi_report_alert_audit_gaps').throwOnError()
  return data
}

export interface AddressHealth {
  id: string
  email: string
  total: number
  sent: number
  failed: number
  dlq: number
  successRate: number
  recentFailures: number
  lastSeen: string
  health: 'critical' | 'warning' | 'healthy'
}

const ORDER = ['critical', 'warning', 'healthy']
const FAILED = ['failed', 'bounced', 'complained']

function rated(email: string, mails: readonly Delivery[], now: number): AddressHealth {
  const count = (statuses: readonly string[]) =>
    mails.filter(({ status }) => statuses.includes(status ?? '')).length
  const [total, sent, dlq] = [mails.length, count(['sent']), count(['dlq'])]
  const successRate = Math.round((sent / total) * 100)
  const recentFailures = mails.filter(
    ({ status, created_at }) =>
      !['sent', 'pending'].includes(status ?? '') && now - Date.parse(created_at) <= 7 * DAY_MS,
  ).length
  return {
    id: email,
    email,
    total,
    sent,
    dlq,
    failed: count(FAILED),
    successRate,
    recentFailures,
    lastSeen: mails[0]!.created_at,
    health:
      dlq > 0 || successRate < 80
        ? 'critical'
        : recentFailures > 0 || successRate < 95
          ? 'warning'
          : 'healthy',
  }
}

/** Which addresses the mails reach, the worst first. */
export function healthOf(deliveries: readonly Delivery[], now = Date.now()): AddressHealth[] {
  const byAddress = groupBy(deliveries, ({ recipient_email }) => (recipient_email ?? '').toLowerCase())
  return [...byAddress]
    .map(([email, mails]) => rated(email, mails, now))
    .sort((a, b) => ORDER.indexOf(a.health) - ORDER.indexOf(b.health) || b.total - a.total)
}

/** As whoever looks after a recipient's mail reads it in his own logs. */
export const utc = (at: string) => `${new Date(at).toISOString().slice(0, 19).replace('T', ' ')} UTC`

const SAST = new Intl.DateTimeFormat('en-ZA', {
  dateStyle: 'medium',
  timeStyle: 'short',
  timeZone: 'Africa/Johannesburg',
})

/** A letter to whoever looks after the recipient's mail, with what he needs to find the message. */
export const traceOf = (mail: Delivery): string =>
  [
    `Subject: Email delivery trace request — ${mail.recipient_email}`,
    `Recipient: ${mail.recipient_email}`,
    `Sender domain: ${import.meta.env.VITE_MAIL_DOMAIN || location.hostname}`,
    `Resend message ID: ${mail.resend_id ?? '(not recorded)'}`,
    `Sent at (UTC): ${utc(mail.created_at)}`,
    `Sent at (SAST): ${SAST.format(new Date(mail.created_at))}`,
    `Template: ${mail.template_name ?? 'report-email'}`,
    `Status reported by provider: ${mail.status}`,
    mail.error_message && `Error: ${mail.error_message}`,
    'Please check the message trace / quarantine / admin hold for this recipient',
    'around the timestamp above. Confirm delivery, quarantine, drop, or filter rule.',
  ]
    .filter(Boolean)
    .join('\n')
