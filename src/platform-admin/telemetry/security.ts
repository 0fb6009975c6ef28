import { backendClient } from '@/core/backendClient'
import type { Tables } from '@/core/database.types'
import { reachedRow, updateExpected } from '@/core/writes'
import type { RowOf } from '@/ui/dataTable/DataTable'

export const incidents = () =>
  backendClient
    .from('security_incidents')
    .select('id, incident_type, ip_address, severity, status, created_at')
export const blocks = () =>
  backendClient.from('blocked_ips').select('id, ip_address, reason, auto_blocked, is_active, blocked_at')
export const attempts = () =>
  backendClient.from('login_attempts').select('id, email, ip_address, success, failure_reason, created_at')

export type Incident = RowOf<typeof incidents>
export type Block = RowOf<typeof blocks>
export type Attempt = RowOf<typeof attempts>

interface SecurityFigures {
  attempts: number
  failed: number
  blocked: number
  open_incidents: number
}

export const securityFigures = {
  queryKey: ['login_attempts', 'figures'],
  async queryFn() {
    const { data } = await backendClient.rpc('security_figures').throwOnError()
    return data as unknown as SecurityFigures
  },
}

/** An address may have been blocked twice in one moment: it is free when none of these is left. */
export async function releaseAddress(address: string) {
  const { data } = await backendClient
    .from('blocked_ips')
    // By the database's clock: what failed before this no longer counts against the address.
    .update({ is_active: false, released_at: 'now' })
    .eq('ip_address', address)
    .eq('is_active', true)
    .select('id')
    .throwOnError()
  reachedRow(data, 'This address is no longer blocked.')
}

export async function closeIncident({ id, status }: { id: string; status: 'resolved' | 'dismissed' }) {
  const { data } = await backendClient.auth.getSession()
  return updateExpected(
    'security_incidents',
    id,
    { status: 'open' },
    { status, resolved_by: data.session?.user.id ?? null, resolved_at: 'now' },
  )
}

export const incidentWords = (type: string) => type.replaceAll('_', ' ')

export interface Alert {
  title: string
  description: string
}

export function incidentAlert(incident: Tables<'security_incidents'>) {
  const words = incidentWords(incident.incident_type)
  const severity = incident.severity || 'medium'
  return {
    title: `Security Incident: ${words}`,
    description: `IP: ${incident.ip_address ?? '—'} — Severity: ${severity}`,
    notice: {
      title: `Security Alert: ${severity.toUpperCase()}`,
      body: `${words} from IP ${incident.ip_address ?? '—'}`,
    },
  }
}

/** One message for all that failed since the last one. */
export function failureAlert(failures: readonly Tables<'login_attempts'>[]): Alert {
  const { email, ip_address, failure_reason } = failures.at(-1)!
  const latest = `IP: ${ip_address ?? '—'} — ${failure_reason ?? ''}`
  if (failures.length === 1) return { title: `Failed login: ${email || 'unknown'}`, description: latest }
  return {
    title: `${failures.length} failed logins`,
    description: `Latest: ${email || 'unknown'}, ${latest}`,
  }
}

/** Hands over at once what comes after a quiet time, and from then on, at most so often, what has gathered meanwhile. */
export function gather<Item>(everyMs: number, take: (items: Item[]) => void) {
  let gathered: Item[] = []
  let pause: ReturnType<typeof setTimeout> | undefined
  const handOver = () => {
    pause = undefined
    if (gathered.length === 0) return
    const items = gathered
    gathered = []
    pause = setTimeout(handOver, everyMs)
    take(items)
  }
  return {
    add(item: Item) {
      gathered.push(item)
      if (pause === undefined) handOver()
    },
    stop: () => clearTimeout(pause),
  }
}
