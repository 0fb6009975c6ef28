import { callServerFunction } from '@/core/serverFunctions'

export interface EdgeTraffic {
  total_requests: number
  cached_requests: number
  threats_blocked: number
  bandwidth_total: number
  waf_rules_count: number
}

interface Synced {
  synced: number
  total: number
  /** Addresses of our own terminals and people, which stay open. */
  spared: number
}

export interface BotChecks {
  stats_24h: { total: number; passed: number; failed: number }
  stats_7d: { total: number; passed: number }
  daily_breakdown: { date: string; passed: number; failed: number }[]
  widget_count: number
  widgets: {
    name?: string | null
    sitekey: string
    domains: string[]
    mode: string
    bot_fight_mode: boolean
  }[]
}

type Action = 'verify' | 'get_analytics' | 'sync_blocked_ips' | 'turnstile_analytics'

const ask = async <Reply>(action: Action) =>
  (await callServerFunction('cloudflare-sync', { action })) as Reply

export const edgeZone = {
  queryKey: ['edge', 'zone'],
  queryFn: async () => (await ask<{ zone_name?: string }>('verify')).zone_name ?? '',
  retry: false,
}

export const edgeTraffic = {
  queryKey: ['edge', 'traffic'],
  queryFn: async () => (await ask<{ analytics: EdgeTraffic }>('get_analytics')).analytics,
  retry: false,
}

export const botChecks = {
  queryKey: ['bot-checks'],
  queryFn: () => ask<BotChecks>('turnstile_analytics'),
  retry: false,
}

export const closeBlocked = () => ask<Synced>('sync_blocked_ips')

export function syncedText({ synced, total, spared }: Synced): string {
  const text = `Synced ${synced} ${synced === 1 ? 'IP' : 'IPs'} to Cloudflare WAF (${total} total blocked)`
  return spared > 0 ? `${text}. Left open for our own terminals and people: ${spared}.` : text
}

const UNITS = ['B', 'KB', 'MB', 'GB', 'TB']
const STEP = 1024

/** As the service itself counts what it has carried. */
export function bandwidth(bytes: number): string {
  let [value, unit] = [bytes, 0]
  while (value >= STEP && unit < UNITS.length - 1) {
    value /= STEP
    unit++
  }
  return `${Number(value.toFixed(1))} ${UNITS[unit]}`
}

export const solveRate = ({ total, passed }: { total: number; passed: number }): string =>
  total > 0 ? `${Math.round((passed / total) * 100)}%` : '—'
