import { readHsl, rgbOf, writeHsl } from '@/core/portal/readableColours'

export const COLOURS = [
  ['primary_hsl', 'Primary'],
  ['secondary_hsl', 'Secondary'],
  ['accent_hsl', 'Accent'],
  ['success_hsl', 'Success'],
  ['warning_hsl', 'Warning'],
  ['background_hsl', 'Background'],
  ['foreground_hsl', 'Foreground'],
  ['card_hsl', 'Card'],
  ['border_hsl', 'Border'],
  ['sidebar_hsl', 'Sidebar'],
] as const

/** What a company has that never chose anything. */
export const DEFAULT_THEME_TOKENS = {
  primary_hsl: '217 91% 60%',
  secondary_hsl: '214 32% 91%',
  accent_hsl: '210 40% 96%',
  success_hsl: '142 76% 36%',
  warning_hsl: '38 92% 50%',
  background_hsl: '240 10% 98%',
  foreground_hsl: '222 47% 11%',
  card_hsl: '0 0% 100%',
  border_hsl: '214 32% 88%',
  sidebar_hsl: '0 0% 98%',
  radius: '0.75rem',
  font_heading: '',
  font_body: '',
}

export const THEME_FIELDS: readonly string[] = Object.keys(DEFAULT_THEME_TOKENS)

const preset = (name: string, primary_hsl: string, accent_hsl: string, success_hsl = '142 76% 36%') => ({
  name,
  colours: { primary_hsl, accent_hsl, success_hsl },
})

export const THEME_PRESETS = [
  preset('Ocean Blue', '217 91% 60%', '210 40% 96%'),
  preset('Forest Green', '142 76% 36%', '140 30% 94%'),
  preset('Sunset Orange', '25 95% 53%', '30 40% 95%'),
  preset('Royal Purple', '270 76% 55%', '270 30% 95%'),
  preset('Ruby Red', '0 72% 51%', '0 30% 95%'),
  preset('Teal', '174 72% 40%', '174 30% 94%'),
]

export const THEME_RADIUS_OPTIONS = [
  ['None', '0rem'],
  ['Small', '0.375rem'],
  ['Medium', '0.75rem'],
  ['Large', '1rem'],
  ['Extra Large', '1.5rem'],
].map(([label, value]) => ({ value: value!, label: `${label} (${value})` }))

export const THEME_FONTS = [
  { value: '', label: 'System Default' },
  ...[
    'Inter',
    'Poppins',
    'Roboto',
    'Open Sans',
    'Lato',
    'Montserrat',
    'Raleway',
    'Nunito',
    'Source Sans Pro',
    'DM Sans',
  ].map((font) => ({ value: font, label: font })),
]

/** As it has to be written to be saved. What tills of earlier releases can't read would leave them without a colour. */
export function isColour(text: string): boolean {
  const [, ...numbers] = /^(\d+(?:\.\d+)?) (\d+(?:\.\d+)?)% (\d+(?:\.\d+)?)%$/.exec(text) ?? []
  const limits = [360, 100, 100]
  return numbers.length > 0 && numbers.every((number, at) => Number(number) <= limits[at]!)
}

/** Browsers' colour pickers know no other form. */
export function hslToHex(text: string): string {
  const colour = readHsl(text)
  if (!colour) return '#3b82f6'
  return `#${rgbOf(colour)
    .map((value) =>
      Math.round(value * 255)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`
}

export function hexToHsl(hex: string): string {
  const [red, green, blue] = (/^#?([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(hex) ?? [])
    .slice(1)
    .map((digits) => Number.parseInt(digits, 16) / 255)
  if (red === undefined || green === undefined || blue === undefined) return DEFAULT_THEME_TOKENS.primary_hsl
  const [most, least] = [Math.max(red, green, blue), Math.min(red, green, blue)]
  const range = most - least
  const saturation = range && range / (1 - Math.abs(most + least - 1))
  return writeHsl([
    Math.round(hueOf(red, green, blue, range) * 60),
    Math.round(saturation * 100),
    Math.round((most + least) * 50),
  ])
}

/** In sixths of the circle. */
function hueOf(red: number, green: number, blue: number, range: number): number {
  const most = Math.max(red, green, blue)
  if (range === 0) return 0
  if (most === red) return ((green - blue) / range + 6) % 6
  return most === green ? (blue - red) / range + 2 : (red - green) / range + 4
}
