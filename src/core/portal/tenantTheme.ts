import { backendClient } from '../backendClient'
import { getDeviceTrust } from '../shell/deviceTrust'
import type { Row } from '../writes'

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

/** What each value of the theme is called in the style sheet. Colours are the parts of an `hsl()`. */
const VARIABLES: [string, keyof TenantTheme][] = [
  ['--primary', 'primary_hsl'],
  ['--ring', 'primary_hsl'],
  ['--secondary', 'secondary_hsl'],
  ['--accent', 'accent_hsl'],
  ['--destructive', 'destructive_hsl'],
  ['--success', 'success_hsl'],
  ['--warning', 'warning_hsl'],
  ['--background', 'background_hsl'],
  ['--foreground', 'foreground_hsl'],
  ['--card-foreground', 'foreground_hsl'],
  ['--popover-foreground', 'foreground_hsl'],
  ['--card', 'card_hsl'],
  ['--popover', 'card_hsl'],
  ['--border', 'border_hsl'],
  ['--input', 'border_hsl'],
  ['--radius', 'radius'],
  ['--font-heading', 'font_heading'],
  ['--font-body', 'font_body'],
]

export function applyTenantTheme(theme: TenantTheme): void {
  const { style, classList } = document.documentElement
  for (const [variable, field] of VARIABLES) {
    // An empty value would leave the variable without a colour; without it the default stands.
    if (theme[field]) style.setProperty(variable, theme[field])
    else style.removeProperty(variable)
  }
  style.fontFamily = theme.font_body ?? ''
  classList.toggle('dark', isDark(theme.background_hsl))
}

export function clearTenantTheme(): void {
  const { style, classList } = document.documentElement
  for (const [variable] of VARIABLES) style.removeProperty(variable)
  style.fontFamily = ''
  classList.remove('dark')
}

/** Scroll bars, date pickers and whatever the company left at its default must suit its background. */
function isDark(background: string | null): boolean {
  const lightness = /([\d.]+)%\s*$/.exec(background ?? '')?.[1]
  return lightness !== undefined && Number(lightness) < 50
}

export async function readTenantTheme(tenantId: string): Promise<TenantTheme | null> {
  const row = (await isWithoutPerson()) ? await readAsTerminal(tenantId) : await readAsPerson(tenantId)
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

async function readAsPerson(tenantId: string): Promise<Row<'tenant_themes'> | undefined> {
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
