/*
 * Checks both sizings of a logo: the raster for slip printers, counted in bytes and rows, and the
 * box in pixels for the browser's page.
 */
import { expect, it } from 'vitest'
import { rasterCommand, rasterSize } from '../escpos/escposRaster'
import { readSlip } from '../paper/printedSlip'
import { LOGO_FIT_DEFAULTS, logoSize } from './receiptLogo'

it.each([
  ['scaled down to the paper', 1000, 500, { bytesPerRow: 48, rows: 192 }],
  ['never enlarged', 200, 100, { bytesPerRow: 25, rows: 100 }],
  ['in whole bytes', 390, 390, { bytesPerRow: 48, rows: 384 }],
  ['eight dots at least', 7, 7, { bytesPerRow: 1, rows: 8 }],
])('a logo is printed %s', (_case, width, height, size) =>
  expect(rasterSize(width, height, 384)).toEqual(size),
)

it('prints what is darker than the threshold, and leaves what is transparent', () => {
  const grey = (value: number, opacity = 255) => [value, value, value, opacity]
  // Eight pixels make one byte, the leftmost in its highest bit. The 159, the opaque 0 in fourth
  // place and the last 0 print, which gives 10010001, or 0x91.
  const dots = [grey(159), grey(160), grey(0, 0), grey(0), grey(255), grey(255), grey(255), grey(0)]
  const command = rasterCommand(Uint8ClampedArray.from(dots.flat()), { bytesPerRow: 1, rows: 1 })
  expect(readSlip(command)[0]).toMatchObject({ kind: 'image', align: 'center', data: '\x91' })
})

const millimetres = (pixels: number) => Math.round((pixels * 25.4) / 96)

// Of 257 pixels, the default 60 percent is 154.2, or 41 mm. A share of 5 is raised to 10, and one
// of 250 is cut to 100.
it.each([
  ['a wide one to its share of the width', [600, 100], {}, [41, 7]],
  ['a square one to the greatest height', [300, 300], { mode: 'fixed', fixedWidthMm: 30 }, [15, 15]],
  ['to a tenth of the width at least', [600, 100], { widthPct: 5 }, [7, 1]],
  ['to the whole width at most', [6000, 100], { widthPct: 250 }, [68, 1]],
] as const)('on a page a logo is fitted: %s', (_case, [naturalWidth, naturalHeight], config, size) => {
  const fitted = logoSize({ naturalWidth, naturalHeight }, 257, { ...LOGO_FIT_DEFAULTS, ...config })
  expect([fitted.width, fitted.height].map(millimetres)).toEqual(size)
})
