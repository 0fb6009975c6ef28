import { readdirSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { expect, test } from '@playwright/test'
import { randomFrom } from '../drills/random'
import { paintOf } from '../src/core/portal/themePaint'
import { TINTED } from '../src/ui/figures/tones'

const SURFACES = ['bg-background', 'bg-card', 'bg-popover', 'bg-sidebar']
/** As the controls have them: the style sheet holds no other classes. */
const WRITING = [
  ...['', 'text-foreground', 'text-muted-foreground', 'bg-muted text-muted-foreground', 'bg-foreground/7'],
  ...['bg-key', 'bg-key-hover', 'bg-foreground text-background', 'bg-primary text-primary-foreground'],
  ...['bg-secondary text-secondary-foreground', 'bg-destructive text-destructive-foreground'],
  ...['text-primary', 'text-destructive', 'text-warning', 'text-success', 'text-info'],
  ...['bg-destructive/12 text-destructive', 'bg-success/12 text-success', 'bg-warning/15 text-warning'],
  ...Object.values(TINTED),
]
/** Bars of charts: nothing is written on them, but they have to be seen. */
const DRAWN = 'bg-drawn'
const COLOURS = [
  'primary',
  'secondary',
  'accent',
  'destructive',
  'success',
  'warning',
  'background',
  'foreground',
  'card',
  'border',
  'sidebar',
]

const WHITE = '0 0% 100%'
const THEMES = 200

test('whatever colours a company has chosen, everything can be read on page, card, menu and sidebar', async ({
  page,
}) => {
  const seed = Number(process.env.DRILL_SEED ?? Math.floor(Math.random() * 2 ** 31))
  console.info(`Themes of seed ${seed}`)
  const random = randomFrom(seed)
  const anyColour = () =>
    random.chance(0.1) ? WHITE : `${random.upTo(360)} ${random.upTo(101)}% ${random.upTo(101)}%`
  const themes = Array.from({ length: THEMES }, () =>
    Object.fromEntries(COLOURS.map((name) => [`${name}_hsl`, anyColour()])),
  )
  themes.push(Object.fromEntries(COLOURS.map((name) => [`${name}_hsl`, WHITE])))

  const assets = fileURLToPath(new URL('../dist/assets/', import.meta.url))
  const styles = readdirSync(assets).filter((file) => file.endsWith('.css'))
  await page.setContent(`
    <style>${styles.map((file) => readFileSync(assets + file, 'utf8')).join('\n')}</style>
    ${SURFACES.map((surface) => `<p class="${surface}">${[...WRITING, DRAWN].map((look) => `<b class="${look}">x</b>`).join('')}</p>`).join('')}`)
  const faults = await page.evaluate(
    ([paints, drawn]) => {
      const pixel = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!
      /** Of what is seen where these colours lie over each other. */
      const luminance = (...colours: string[]) => {
        for (const colour of colours) {
          pixel.fillStyle = colour
          pixel.fillRect(0, 0, 1, 1)
        }
        const [red, green, blue] = [...pixel.getImageData(0, 0, 1, 1).data].map((value) =>
          value <= 10 ? value / 3294.6 : ((value / 255 + 0.055) / 1.055) ** 2.4,
        )
        return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!
      }
      const root = document.documentElement
      return paints.flatMap(({ variables, isDark }, theme) => {
        root.className = isDark ? 'dark' : ''
        root.style.cssText = Object.entries(variables)
          .map(([name, value]) => `${name}: ${value}`)
          .join(';')
        return [...document.querySelectorAll('b')].flatMap((text) => {
          const surface = getComputedStyle(text.parentElement!).backgroundColor
          const { color, backgroundColor } = getComputedStyle(text)
          const isDrawn = text.className === drawn
          const [under, over] = isDrawn
            ? [luminance(surface), luminance(surface, backgroundColor)]
            : [luminance(surface, backgroundColor), luminance(surface, backgroundColor, color)]
          const contrast = (Math.max(under, over) + 0.05) / (Math.min(under, over) + 0.05)
          if (contrast >= (isDrawn ? 3 : 4.5)) return []
          return [{ theme, contrast, where: `${text.className} on ${text.parentElement!.className}` }]
        })
      })
    },
    [themes.map(paintOf), DRAWN] as const,
  )
  expect(faults.map((fault) => ({ ...fault, theme: themes[fault.theme] }))).toEqual([])
})
