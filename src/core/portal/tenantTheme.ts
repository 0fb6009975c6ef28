import { backendClient } from '../backendClient'
import { getDeviceTrust } from '../shell/deviceTrust'
import type { Row } from '../writes'
import { paintOf } from './themePaint'

const FIELDS = [
  'primary_hsl',
  'secondary_hsl',
  'accent_hsl',
  'destructive_hsl',
  'success_hsl',
  'warning_hsl',
  'background_hsl',
  'foreground_hsl',
  'card_hsl',
  'border_hsl',
  'sidebar_hsl',
  'radius',
  'font_heading',
  'font_body',
  'dark_primary_hsl',
  'dark_background_hsl',
  'dark_foreground_hsl',
  'dark_card_hsl',
] as const

export type TenantTheme = Pick<Row<'tenant_themes'>, (typeof FIELDS)[number]>

/** The variables that the last theme has set. */
let painted: string[] = []

export function applyTenantTheme(theme: TenantTheme): void {
  clearTenantTheme()
  const { variables, isDark } = paintOf(theme)
  const { style, classList } = document.documentElement
  for (const [name, value] of Object.entries(variables)) style.setProperty(name, value)
  classList.toggle('dark', isDark)
  painted = Object.keys(variables)
  showFonts(theme)
}

/** Until they are there, and where they can't be had, text stands in the system's own font. */
export function showFonts({
  font_heading,
  font_body,
}: Pick<TenantTheme, 'font_heading' | 'font_body'>): void {
  const fonts = [font_heading, font_body].flatMap((font) => font || [])
  if (fonts.length === 0) return
  import('./companyFonts')
    .then(({ loadFont }) => fonts.forEach(loadFont))
    .catch((error) => console.warn('[TenantTheme] The fonts are missing:', error))
}

export function clearTenantTheme(): void {
  const { style, classList } = document.documentElement
  for (const name of painted) style.removeProperty(name)
  classList.remove('dark')
  painted = []
}

/** A till stands in its company's colours at once, and also without a line. */
const REMEMBERED_KEY = 'tenant_theme'

export function rememberedTheme(tenantId: string): TenantTheme | null {
  try {
    const stored = JSON.parse(localStorage.getItem(REMEMBERED_KEY) ?? 'null')
    return stored?.tenantId === tenantId ? stored.theme : null
  } catch {
    return null
  }
}

export function rememberTheme(tenantId: string, theme: TenantTheme | null): void {
  try {
    localStorage.setItem(REMEMBERED_KEY, JSON.stringify({ tenantId, theme }))
  } catch {
    // On a full device the colours come with the line.
  }
}

export async function readTenantTheme(tenantId: string): Promise<TenantTheme | null> {
  const row = (await isWithoutPerson()) ? await readAsTerminal(tenantId) : await readActiveTheme(tenantId)
  return row ? (Object.fromEntries(FIELDS.map((field) => [field, row[field]])) as TenantTheme) : null
}

/** A terminal works in its own name, with nobody signed in. */
async function isWithoutPerson(): Promise<boolean> {
  if (!getDeviceTrust()?.terminalId) return false
  const { data } = await backendClient.auth.getSession()
  return data.session === null
}

async function readAsTerminal(tenantId: string): Promise<Row<'tenant_themes'> | undefined> {
  const { readThemesOfTerminal } = await import('@/terminal/session/terminalThemes')
  return (await readThemesOfTerminal(tenantId))
    .filter((row) => row.tenant_id === tenantId && row.is_active)
    .sort((one, other) => other.created_at.localeCompare(one.created_at))[0]
}

export async function readActiveTheme(tenantId: string): Promise<Row<'tenant_themes'> | undefined> {
  const { data, error } = await backendClient
    .from('tenant_themes')
    .select('*')
    .eq('tenant_id', tenantId)
    .eq('is_active', true)
    .order('created_at', { ascending: false })
    .limit(1)
  if (error) throw error
  return data[0]
}

/** Terminals hear of no change: the channel tells people only. */
const READ_AGAIN_EVERY_MS = 60 * 60_000

/** Calls back on every change of the company's themes, until it is told to stop. */
export function onTenantThemeChange(tenantId: string, changed: () => void): () => void {
  const timer = setInterval(changed, READ_AGAIN_EVERY_MS)
  const channel = backendClient
    .channel(`theme-${tenantId}`)
    .on(
      'postgres_changes',
      { event: '*', schema: 'public', table: 'tenant_themes', filter: `tenant_id=eq.${tenantId}` },
      changed,
    )
    .subscribe()
  return () => {
    clearInterval(timer)
    void backendClient.removeChannel(channel)
  }
}
