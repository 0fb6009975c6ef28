/** Hue in degrees, saturation and lightness in percent. */
export type Hsl = readonly [hue: number, saturation: number, lightness: number]

/** The first three numbers of a text such as "217 91% 60%"; null where there are none. */
export function readHsl(text: string | null | undefined): Hsl | null {
  const found = /(\d+(?:\.\d+)?)\s+(\d+(?:\.\d+)?)%?\s+(\d+(?:\.\d+)?)%?/.exec(text ?? '')
  if (!found) return null
  const [hue, saturation, lightness] = found.slice(1).map(Number) as [number, number, number]
  return [hue, Math.min(saturation, 100), Math.min(lightness, 100)]
}

export const writeHsl = ([hue, saturation, lightness]: Hsl): string => `${hue} ${saturation}% ${lightness}%`

/** Red, green and blue, each from 0 to 1. */
export function rgbOf([hue, saturation, lightness]: Hsl): [red: number, green: number, blue: number] {
  const middle = lightness / 100
  const reach = (saturation / 100) * Math.min(middle, 1 - middle)
  const channel = (start: number) => {
    const turn = (start + hue / 30) % 12
    return middle - reach * Math.max(-1, Math.min(turn - 3, 9 - turn, 1))
  }
  return [channel(0), channel(8), channel(4)]
}

/** How bright a colour is to the eye, from 0 for black to 1 for white. Contrast is worked out from it. */
function luminanceOf(colour: Hsl): number {
  const [red, green, blue] = rgbOf(colour).map((value) =>
    value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4,
  ) as [number, number, number]
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/** Readable is 4.5 to 1. What is more leaves room for the shades that lie under text, such as a marked row's. */
const TEXT = 7
const SECOND_TEXT = 6

const darkerThan = (surface: number, contrast: number) => (surface + 0.05) / contrast - 0.05
const lighterThan = (surface: number, contrast: number) => (surface + 0.05) * contrast - 0.05

/** The colour itself, or the nearest shade of it that is no brighter than this. */
function darkened([hue, saturation, lightness]: Hsl, most: number): Hsl {
  let shade = lightness
  while (shade > 0 && luminanceOf([hue, saturation, shade]) > most) shade = Math.max(0, shade - 1)
  return [hue, saturation, shade]
}

/** The colour itself, or the nearest shade of it that is no darker than this. */
function lightened([hue, saturation, lightness]: Hsl, least: number): Hsl {
  let shade = lightness
  while (shade < 100 && luminanceOf([hue, saturation, shade]) < least) shade = Math.min(100, shade + 1)
  return [hue, saturation, shade]
}

/** On what is darker than this people expect white text, as on buttons. */
const DARK_BELOW = 0.3

export const isDark = (surface: Hsl): boolean => luminanceOf(surface) < DARK_BELOW

/** What is neither light nor dark leaves no room for a second, paler text. */
export const readableSurface = (surface: Hsl): Hsl =>
  isDark(surface) ? darkened(surface, darkerThan(1, TEXT)) : surface

/** How `colours.css` makes text of a company's colours, in percent. */
interface Writing {
  text: Hsl
  /** How much of its colour the paler text keeps. */
  secondText: number
  /** How far the colours of states and links are moved away from the surface. */
  far: number
}

/** What the style sheet does on white and on black; other surfaces need more. */
const LEAST = { secondText: 72, far: 26 }
/** The luminance to which it brings a colour before it moves it. */
const MIDDLE = { least: 0.07, most: 0.18 }

/** What is written on surfaces that are all light, or all dark. Paler text is mixed with the first of them. */
export function writingOn(surfaces: readonly Hsl[], [hue, saturation, lightness]: Hsl): Writing {
  const luminances = surfaces.map(luminanceOf)
  const onDark = isDark(surfaces[0]!)
  const hardest = onDark ? Math.max(...luminances) : Math.min(...luminances)
  const [withContrast, shaded] = onDark ? [lighterThan, lightened] : [darkerThan, darkened]
  // White text that was chosen for a dark page becomes black on a white card, and not a grey that is just readable.
  const turned = onDark ? Math.max(lightness, 100 - lightness) : Math.min(lightness, 100 - lightness)
  const full = withContrast(hardest, TEXT)
  const text = shaded([hue, saturation, turned], full)
  const far = onDark ? (full - MIDDLE.least) / (1 - MIDDLE.least) : 1 - full / MIDDLE.most
  // Mixed as the eye sees it, which goes by the cube root.
  const [under, over] = [Math.cbrt(luminances[0]!), Math.cbrt(luminanceOf(text))]
  const second = (Math.cbrt(withContrast(hardest, SECOND_TEXT)) - under) / (over - under)
  return {
    text,
    secondText: Math.max(LEAST.secondText, Math.ceil(100 * second)),
    far: Math.max(LEAST.far, Math.ceil(100 * far)),
  }
}
