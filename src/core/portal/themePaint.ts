import { type Hsl, isDark, readableSurface, readHsl, writeHsl, writingOn } from './readableColours'
import type { TenantTheme } from './tenantTheme'

/** What each colour is called in the style sheet, which makes of it what is readable. */
const ACCENTS = {
  '--primary': 'primary_hsl',
  '--ring': 'primary_hsl',
  '--secondary': 'secondary_hsl',
  '--accent': 'accent_hsl',
  '--destructive': 'destructive_hsl',
  '--success': 'success_hsl',
  '--warning': 'warning_hsl',
  '--border': 'border_hsl',
  '--input': 'border_hsl',
} as const

/** What the style sheet has where a company has chosen nothing. */
const PAGE: Hsl = [240, 10, 98]
const TEXT: Hsl = [222, 47, 11]

/** Letters such as "š" stand in files of their own, which most pages never need. */
export const rareLettersOf = (font: string): string => `${font} Extended`
const familyOf = (font: string) => [font, rareLettersOf(font)].map((name) => JSON.stringify(name)).join(', ')

interface ThemePaint {
  /** The variables of the style sheet. Where one is missing, its default stands. */
  variables: Record<string, string>
  isDark: boolean
  /** What could not stay as it was chosen, or nobody could read what is written there. */
  adjusted: (keyof TenantTheme)[]
}

/** A company's theme as the application shows it: readable, whatever was chosen. */
export function paintOf(theme: Partial<TenantTheme>): ThemePaint {
  const chosen = {
    background_hsl: readHsl(theme.background_hsl),
    card_hsl: readHsl(theme.card_hsl),
    sidebar_hsl: readHsl(theme.sidebar_hsl),
    foreground_hsl: readHsl(theme.foreground_hsl),
  }
  const page = readableSurface(chosen.background_hsl ?? PAGE)
  const card = readableSurface(chosen.card_hsl ?? page)
  const sidebar = readableSurface(chosen.sidebar_hsl ?? page)
  const { text, variables } = writtenOn({ card, page, sidebar }, chosen.foreground_hsl ?? TEXT)

  const set = (name: string, value: string | null | undefined) => {
    if (value) variables[name] = value
  }
  for (const [name, field] of Object.entries(ACCENTS)) {
    const colour = readHsl(theme[field])
    set(name, colour && writeHsl(colour))
  }
  set('--background', chosen.background_hsl && writeHsl(page))
  set('--card', chosen.card_hsl && writeHsl(card))
  set('--popover', chosen.card_hsl && writeHsl(card))
  set('--sidebar', chosen.sidebar_hsl && writeHsl(sidebar))
  set('--radius', theme.radius)
  set('--font-heading', theme.font_heading && familyOf(theme.font_heading))
  set('--font-body', theme.font_body && familyOf(theme.font_body))

  const shown = { background_hsl: page, foreground_hsl: text, card_hsl: card, sidebar_hsl: sidebar }
  const fields = Object.keys(shown) as (keyof typeof shown)[]
  return {
    variables,
    isDark: isDark(card),
    adjusted: fields.filter((field) => chosen[field] && String(chosen[field]) !== String(shown[field])),
  }
}

type Surfaces = Record<'card' | 'page' | 'sidebar', Hsl>

const colour = (value: Hsl) => `hsl(${writeHsl(value)})`

function writtenOn(surfaces: Surfaces, chosen: Hsl): { text: Hsl; variables: Record<string, string> } {
  const all = Object.values(surfaces)
  const [light, dark] = [all.filter((surface) => !isDark(surface)), all.filter(isDark)]
  const [onLight, onDark] = [light, dark].map((some) => (some.length > 0 ? writingOn(some, chosen) : null))
  const { text } = (isDark(surfaces.card) ? onDark : onLight)!
  const variables: Record<string, string> = {
    '--foreground': writeHsl(text),
    '--second-text': `${Math.max(onLight?.secondText ?? 0, onDark?.secondText ?? 0)}%`,
    '--far': `${Math.max(onLight?.far ?? 0, onDark?.far ?? 0)}%`,
  }
  if (onLight && onDark) {
    variables['--foreground-base'] = `light-dark(${colour(onLight.text)}, ${colour(onDark.text)})`
    variables['--surface'] = `light-dark(${colour(light[0]!)}, ${colour(dark[0]!)})`
    variables['--far-side'] = 'light-dark(black, white)'
    variables['--regain'] = '1.2'
  }
  for (const [name, surface] of Object.entries(surfaces)) {
    variables[`--${name}-side`] = isDark(surface) ? 'dark' : 'light'
  }
  return { text, variables }
}
