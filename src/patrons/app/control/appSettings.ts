import { backendClient } from '@/core/backendClient'
import { rgbOf } from '@/core/portal/readableColours'
import { readAllPages } from '@/core/readPages'
import { type Row, RowChangedError, saveRow } from '@/core/writes'
import { groupBy } from '@/shared/groupBy'
import { z } from '@/shared/zod'

export type AppSettings = Row<'customer_app_settings'>

export interface Company {
  id: string
  name: string
  /** What its app's address is suggested to be. */
  slug: string
}

export const COMPANIES = {
  queryKey: ['customers', 'with-app'],
  queryFn: async (): Promise<Company[]> =>
    withSlugs(
      await readAllPages((from, to) =>
        backendClient
          .from('customers')
          .select('id, name, code')
          .eq('is_demo', false)
          .order('name')
          .order('id')
          .range(from, to),
      ),
    ),
}

/** Null where nothing was ever saved. */
export const appSettingsOf = (customerId: string) => ({
  queryKey: ['customer_app_settings', 'control', customerId],
  enabled: customerId !== '',
  async queryFn(): Promise<AppSettings | null> {
    const { data } = await backendClient
      .from('customer_app_settings')
      .select()
      .eq('customer_id', customerId)
      .maybeSingle()
      .throwOnError()
    return data
  },
})

/** How many there are. One that can't be counted is null. */
export const appCountsOf = (customerId: string) => ({
  queryKey: ['patron_app_profiles', 'counts', customerId],
  async queryFn() {
    const countOf = async (table: 'patron_app_profiles' | 'patron_wallets') => {
      const found = await backendClient
        .from(table)
        .select('id', { count: 'exact', head: true })
        .eq('customer_id', customerId)
      return found.error ? null : found.count
    }
    const [patrons, wallets] = await Promise.all([countOf('patron_app_profiles'), countOf('patron_wallets')])
    return { patrons, wallets }
  },
})

const LONGEST_SLUG = 48

/** A name as a part of an address: "My Shop!" is my-shop. */
export const slugify = (text: string): string =>
  text
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, LONGEST_SLUG) || 'client-app'

/** Companies of one name are told apart by their codes. */
export function withSlugs(
  companies: readonly { id: string; name: string; code: string | null }[],
): Company[] {
  const all = companies.map(({ id, name, code }) => ({
    id,
    name,
    code,
    slug: slugify(name.trim() || code || ''),
  }))
  const namesakes = groupBy(all, ({ slug }) => slug)
  return all.map(({ id, name, code, slug }) => {
    if (namesakes.get(slug)!.length === 1 || !code) return { id, name, slug }
    const ending = `-${slugify(code)}`
    return { id, name, slug: slug.slice(0, LONGEST_SLUG - ending.length) + ending }
  })
}

export const PRIMARY_COLOUR = '#3b82f6'
export const ACCENT_COLOUR = '#0bb8d4'

const HSL = /(-?[\d.]+)\s*,?\s*([\d.]+)%\s*,?\s*([\d.]+)%/

/** A colour as phones read it: people paste it with or without its #, or as hue, saturation and lightness. */
export function normaliseHexColour(text: string, fallback: string): string {
  const bare = text.trim()
  const [, hex] = /^#?([\da-f]{6})$/i.exec(bare) ?? []
  if (hex) return `#${hex.toLowerCase()}`
  const [hue, saturation, lightness] = (HSL.exec(bare) ?? []).slice(1).map(Number)
  if (hue === undefined || saturation === undefined || lightness === undefined) return fallback
  const channels = rgbOf([((hue % 360) + 360) % 360, Math.min(saturation, 100), Math.min(lightness, 100)])
  if (channels.some(Number.isNaN)) return fallback
  return `#${channels
    .map((value) =>
      Math.round(value * 255)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`
}

/** What a company's app begins with. */
export const newAppSettings = ({ name, slug }: Company) => ({
  tenant_slug: slug,
  app_display_name: `${name} App`,
  app_description: 'Customer loyalty, wallet, collection ordering, and notifications.',
  primary_color: PRIMARY_COLOUR,
  accent_color: ACCENT_COLOUR,
  wallet_label: 'Quollet',
  loyalty_label: 'Loyalty Points',
  loyalty_enabled: true,
  qr_member_code_enabled: true,
  app_status: 'draft',
})

const colour = (fallback: string) =>
  z.string().check(z.overwrite((text) => normaliseHexColour(text, fallback)))

export const appSettingsSchema = z.object({
  app_display_name: z.string(),
  tenant_slug: z.string().check(z.overwrite(slugify)),
  wallet_label: z.string(),
  loyalty_label: z.string(),
  logo_url: z.string(),
  splash_image_url: z.string(),
  primary_color: colour(PRIMARY_COLOUR),
  accent_color: colour(ACCENT_COLOUR),
  terms_url: z.string(),
  privacy_url: z.string(),
  support_email: z.string(),
  support_phone: z.string(),
  app_description: z.string(),
  app_status: z.string(),
  loyalty_enabled: z.boolean(),
  wallet_enabled: z.boolean(),
  online_ordering_enabled: z.boolean(),
  payments_enabled: z.boolean(),
  push_notifications_enabled: z.boolean(),
  dependent_profiles_enabled: z.boolean(),
  qr_member_code_enabled: z.boolean(),
})

/** By the key that refused the row: the database names no columns where rows have rules. */
const TAKEN: Record<string, Error> = {
  customer_app_settings_tenant_slug_key: new Error('Another customer has this slug already.'),
  customer_app_settings_customer_id_key: new RowChangedError(
    'Somebody else has saved the first settings of this customer. They stand here now.',
  ),
}

export function saveAppSettings(customerId: string) {
  const save = saveRow('customer_app_settings', { customer_id: customerId })
  return (change: Parameters<typeof save>[0]) =>
    save(change).catch((error: Error) => {
      const key = Object.keys(TAKEN).find((name) => error.message.includes(name))
      throw key ? TAKEN[key] : error
    })
}

/** What should be done before members get the app. It holds nothing back. */
export function launchChecklist(settings: Partial<AppSettings>) {
  const { tenant_slug, app_display_name, support_email, support_phone, terms_url, privacy_url } = settings
  const steps: [string, unknown][] = [
    ['Customer slug configured', tenant_slug],
    ['Brand display name configured', app_display_name],
    ['Support contact configured', support_email || support_phone],
    ['Terms and privacy links configured', terms_url && privacy_url],
    [
      'Payment-ready features disabled until gateway verification',
      !settings.payments_enabled || settings.wallet_enabled || settings.online_ordering_enabled,
    ],
    [
      'Live app is explicitly reviewed before publishing',
      settings.app_status !== 'live' || (tenant_slug && app_display_name),
    ],
  ]
  return steps.map(([label, isDone]) => ({ label, isDone: Boolean(isDone) }))
}
