import { backendClient } from '@/core/backendClient'
import { readHsl, writeHsl } from '@/core/portal/readableColours'
import { readActiveTheme } from '@/core/portal/tenantTheme'
import { type Row, readRow, saveRow } from '@/core/writes'
import { readRights, runsCompany } from '@/frame/permissions/rightsWatch'
import { isDrawable } from '@/printing/designer/receiptLogo'
import { extensionOf } from '@/shared/files'
import { newId } from '@/shared/ids'
import { z } from '@/shared/zod'
import { toStored } from '@/ui/record/formValues'
import type { RecordChange } from '@/ui/record/useRecordForm'
import { COLOURS, DEFAULT_THEME_TOKENS, isColour, THEME_FIELDS } from './themeChoices'

const colour = z.string().check(z.refine(isColour, 'Write it as in 217 91% 60%'))

export const brandingSchema = z.object({
  business_display_name: z.string(),
  /** Of a logo that was chosen and not saved yet, the address of its file in this browser. */
  logo_url: z.string(),
  primary_hsl: colour,
  secondary_hsl: colour,
  accent_hsl: colour,
  success_hsl: colour,
  warning_hsl: colour,
  background_hsl: colour,
  foreground_hsl: colour,
  card_hsl: colour,
  border_hsl: colour,
  sidebar_hsl: colour,
  radius: z.string(),
  font_heading: z.string(),
  font_body: z.string(),
})

export type BrandingValues = z.output<typeof brandingSchema>

export interface Branding {
  company: Row<'customers'>
  /** Null for a company that never chose colours: the first ones make its theme. */
  theme: Row<'tenant_themes'> | null
  newThemeId: string
  mayChange: boolean
}

export async function readBrandingAndTheme(tenantId: string, userId: string): Promise<Branding | null> {
  const [company, theme, rights] = await Promise.all([
    readRow('customers', tenantId),
    readActiveTheme(tenantId),
    readRights(userId),
  ])
  if (!company) return null
  const mayChange = rights !== null && runsCompany(rights, tenantId)
  return { company, theme: theme ?? null, newThemeId: newId(), mayChange }
}

/** What the fields begin with: where nothing is stored, or nothing that can be saved again, what people see in its place. */
export function shownBranding(branding: Branding): BrandingValues & { id: string } {
  const { company, theme } = branding
  const colours = COLOURS.map(([field]) => {
    const known = readHsl(theme?.[field])
    return [field, known ? writeHsl(known) : DEFAULT_THEME_TOKENS[field]]
  })
  return {
    id: company.id,
    business_display_name: company.business_display_name || company.name,
    logo_url: company.logo_url ?? '',
    ...DEFAULT_THEME_TOKENS,
    ...Object.fromEntries(colours),
    radius: theme?.radius || DEFAULT_THEME_TOKENS.radius,
    font_heading: theme?.font_heading ?? '',
    font_body: theme?.font_body ?? '',
  }
}

const COMPANY_FIELDS = ['business_display_name', 'logo_url'] as const

/** What is stored where the fields have begun with something else. The backend compares it with what it holds. */
function storedOf(branding: Branding, seen: Partial<BrandingValues>): Record<string, unknown> {
  const { company, theme } = branding
  const shown = shownBranding(branding)
  const stored: Record<string, unknown> = { ...theme, ...only(company, COMPANY_FIELDS) }
  return Object.fromEntries(
    Object.entries(seen).map(([field, value]) => [
      field,
      value === shown[field as keyof BrandingValues] ? stored[field] : value,
    ]),
  )
}

const only = (values: object, fields: readonly string[]): Record<string, unknown> =>
  Object.fromEntries(Object.entries(values).filter(([field]) => fields.includes(field)))

const storedForm = (values: object) =>
  Object.fromEntries(Object.entries(values).map(([field, value]) => [field, toStored(value)]))

const hasAny = (changes: object) => Object.keys(changes).length > 0

/** `files` are the logos that were chosen, by their addresses in this browser. */
export const saveBrandingAndTheme =
  (branding: Branding, files: ReadonlyMap<string, File>) =>
  async ({ changes, seen, values }: RecordChange<BrandingValues>): Promise<Partial<BrandingValues>> => {
    const { company, theme, newThemeId } = branding
    const stored = storedOf(branding, seen)
    const file = files.get(values.logo_url)
    const logo = file ? { logo_url: await uploadTenantLogo(company.id, file) } : {}
    const ofCompany = only({ ...changes, ...logo }, COMPANY_FIELDS)
    if (hasAny(ofCompany)) {
      await saveRow('customers')({
        id: company.id,
        isNew: false,
        changes: ofCompany,
        seen: only(stored, COMPANY_FIELDS),
      })
    }
    const ofTheme = only(changes, THEME_FIELDS)
    if (hasAny(ofTheme)) {
      await saveRow('tenant_themes', { tenant_id: company.id, theme_name: 'default' })({
        id: theme?.id ?? newThemeId,
        isNew: !theme,
        changes: theme ? ofTheme : only(storedForm(values), THEME_FIELDS),
        seen: only(stored, THEME_FIELDS),
      })
    }
    return logo
  }

const LOGO_LIMIT_BYTES = 2 * 1024 * 1024

/** Why a file can't be the logo; null for one that can. */
export async function logoFault(file: File): Promise<string | null> {
  if (file.size > LOGO_LIMIT_BYTES) return 'Logo must be smaller than 2MB'
  if (!file.type.startsWith('image/')) return 'Only image files are allowed'
  return (await isDrawable(file)) ? null : 'This picture can’t be read. Save it as PNG or JPG and try again.'
}

/** Each logo has an address of its own: tills keep the pictures that they have read. */
async function uploadTenantLogo(tenantId: string, file: File): Promise<string> {
  const path = `customer-logos/${tenantId}/logo-${Date.now()}.${extensionOf(file.name, 'png')}`
  const bucket = backendClient.storage.from('public')
  const { error } = await bucket.upload(path, file, { upsert: true, contentType: file.type })
  if (error) throw error
  return bucket.getPublicUrl(path).data.publicUrl
}
