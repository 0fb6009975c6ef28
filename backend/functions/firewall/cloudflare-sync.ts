/*
 * Answers an operator's questions about the Cloudflare zone in front of the platform and brings
 * its block rules into line with the blocked addresses. `ask` does the talking: it gets a provider
 * from the settings, and answerTo picks the work by action. Problems come back from it as Refusal
 * values, which `run` throws, so that other results pass through unchanged. What the provider
 * replies is parsed by the schemas here before its fields are used.
 */
import { z } from 'zod'
import { type AskCall, Refusal, serverFunction } from '../runtime/define'
import { type Provider, providerOf } from './provider'
import { BLOCKED_ADDRESSES, type BlockedAddress, blockRules, syncRules } from './rules'

const DAY_MS = 86_400_000

const zoneReply = z.object({ name: z.string() })

/**
 * The groups are clock hours, and a day that starts within an hour touches 25 of them: from 10:30
 * to 10:30 they run from 10:00 to 10:00 of the next day.
 */
const TRAFFIC = `query ($zone: string!, $since: Time!) { viewer { zones(filter: { zoneTag: $zone }) {
  httpRequests1hGroups(limit: 25, filter: { datetime_geq: $since }) { sum { requests cachedRequests threats bytes } }
} } }`
const traffic = z.object({
  viewer: z.object({
    zones: z.array(
      z.object({
        httpRequests1hGroups: z.array(
          z.object({
            sum: z.object({
              requests: z.number(),
              cachedRequests: z.number(),
              threats: z.number(),
              bytes: z.number(),
            }),
          }),
        ),
      }),
    ),
  }),
})

/**
 * A widget may come without a name, domains or bot_fight_mode; the last two then become an empty
 * list and false, so the page can count on them.
 */
const widgets = z.array(
  z.object({
    name: z.string().nullish(),
    sitekey: z.string(),
    domains: z.array(z.string()).default([]),
    mode: z.string(),
    bot_fight_mode: z.boolean().default(false),
  }),
)

const input = z.object({
  action: z.enum(['verify', 'get_analytics', 'sync_blocked_ips', 'turnstile_analytics']),
})

/** What stands in front of the platform. Its keys stay here: they open and close it for everybody. */
export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input,
  async ask(call): Promise<object> {
    const ask = providerOf(call.setting)
    if (!ask) return new Refusal('The server functions have no CLOUDFLARE_API_TOKEN.')
    try {
      return await answerTo(call, ask)
    } catch (error) {
      // Refusals carry words meant for the operator, such as the name of a missing setting, and
      // are handed on. Anything else, a reply of an unexpected shape included, goes to the log and
      // is shown as a plain 502.
      if (error instanceof Refusal) return error
      console.error('Cloudflare could not be asked:', error)
      return new Refusal('Cloudflare does not answer. Try again later.', {}, 502)
    }
  },
  async run({ answer }) {
    if (answer instanceof Refusal) throw answer
    return answer as object
  },
})

async function answerTo(
  { input: { action }, setting, read }: AskCall<z.infer<typeof input>>,
  ask: Provider,
): Promise<object> {
  // Widgets belong to the account and not to a zone, so this comes before the zone is asked for
  // and works without that setting.
  if (action === 'turnstile_analytics') return botChecks(ask, needed(setting, 'CLOUDFLARE_ACCOUNT_ID'), read)
  const zone = needed(setting, 'CLOUDFLARE_ZONE_ID')
  if (action === 'verify') {
    const { result } = await ask(`/zones/${encodeURIComponent(zone)}`)
    return { success: true, zone_name: zoneReply.parse(result).name }
  }
  if (action === 'sync_blocked_ips') {
    return { success: true, ...(await syncRules(ask, zone, await read<BlockedAddress>(BLOCKED_ADDRESSES))) }
  }
  return { success: true, analytics: await trafficOf(ask, zone) }
}

/**
 * An empty value counts as missing, just like one that is not set. The refusal names the setting,
 * so the operator learns which one to fill in.
 */
function needed(setting: (name: string) => string | undefined, name: string): string {
  const value = setting(name)
  if (!value) throw new Refusal(`The server functions have no ${name}.`)
  return value
}

async function trafficOf(ask: Provider, zone: string) {
  const since = new Date(Date.now() - DAY_MS).toISOString()
  const { data } = await ask('/graphql', 'POST', { query: TRAFFIC, variables: { zone, since } })
  // If the reply lists no zone, this is an empty list and the totals are 0 instead of an error.
  const hours = traffic.parse(data).viewer.zones.flatMap(({ httpRequests1hGroups }) => httpRequests1hGroups)
  // Adds one figure over the hours: two hours with 10 requests each give 20.
  const total = (of: keyof (typeof hours)[number]['sum']) =>
    hours.reduce((sum, hour) => sum + hour.sum[of], 0)
  return {
    total_requests: total('requests'),
    cached_requests: total('cachedRequests'),
    threats_blocked: total('threats'),
    bandwidth_total: total('bytes'),
    waf_rules_count: (await blockRules(ask, zone)).length,
  }
}

/**
 * Puts two sources together: the widgets come from Cloudflare, while the counts of passed and
 * failed checks come from the platform's own database.
 */
async function botChecks(ask: Provider, account: string, read: AskCall<unknown>['read']) {
  const { result } = await ask(`/accounts/${encodeURIComponent(account)}/challenges/widgets`)
  const listed = widgets.parse(result)
  const [counted] = await read<{ figures: object }>('select internal.bot_check_figures() as figures')
  return { success: true, ...counted!.figures, widget_count: listed.length, widgets: listed }
}
