import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { expect, it } from 'vitest'
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader'
import { labelSheet } from './labelSheet'

const layout = {
  width_mm: 0 as number | null,
  height_mm: 35,
  show_name: true,
  show_barcode: true,
  show_price: true,
  show_date: false,
}
const pie = { id: '1', name: 'Pie <b>& gravy</b>', sku: 'PIE', barcode: '6001', price: 45.5 }

function read(html: string) {
  const page = new DOMParser().parseFromString(html, 'text/html')
  return [...page.querySelectorAll<HTMLElement>('.label')].map((label) => ({
    size: `${label.style.width} ${label.style.height}`,
    lines: [...label.querySelectorAll('div')].map((line) => line.textContent),
  }))
}

it('prints a label for each product, at its size and with the lines of its template', () => {
  const unnamed = { ...pie, sku: null, barcode: null }
  expect(read(labelSheet(layout, [pie, { ...pie, sku: '' }, unnamed]))).toEqual([
    { size: '50mm 35mm', lines: ['Pie <b>& gravy</b>', 'PIE', 'R45.50'] },
    { size: '50mm 35mm', lines: ['Pie <b>& gravy</b>', '6001', 'R45.50'] },
    { size: '50mm 35mm', lines: ['Pie <b>& gravy</b>', '—', 'R45.50'] },
  ])
  const price = { ...layout, width_mm: 62.5, show_name: false, show_barcode: false, show_date: true }
  expect(read(labelSheet(price, [pie]))).toEqual([
    { size: '62.5mm 35mm', lines: ['R45.50', new Date().toLocaleDateString()] },
  ])
})

/** As a scanner sees it: three dots for each place, and a few rows of them. */
function pictureOf(label: Element): ImageData {
  const [, , places] = label.querySelector('svg')!.getAttribute('viewBox')!.split(' ').map(Number)
  const width = places! * 3
  const height = 40
  const data = new Uint8ClampedArray(width * height * 4).fill(255)
  for (const [, from, length] of label
    .querySelector('path')!
    .getAttribute('d')!
    .matchAll(/M(\d+) 0h(\d+)/g)) {
    for (let row = 0; row < height; row++) {
      for (let x = Number(from) * 3; x < (Number(from) + Number(length)) * 3; x++) {
        data.fill(0, (row * width + x) * 4, (row * width + x) * 4 + 3)
      }
    }
  }
  return { data, width, height, colorSpace: 'srgb' } as ImageData
}

it('prints bars by which a scanner reads the code that tills know the product by', async () => {
  const wasm = createRequire(import.meta.url).resolve('zxing-wasm/reader/zxing_reader.wasm')
  prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(readFileSync(wasm)).buffer } })
  const codes = ['6001007162474', '6001007162475', '600100716247', '6001', 'PIE-12/b']
  const sheet = labelSheet(
    layout,
    codes.map((barcode) => ({ ...pie, barcode })),
  )
  const page = new DOMParser().parseFromString(sheet, 'text/html')
  const read = await Promise.all(
    [...page.querySelectorAll('.label')].map(
      async (label) => (await readBarcodes(pictureOf(label)))[0]?.text,
    ),
  )
  expect(read).toEqual(codes)
  expect(labelSheet(layout, [{ ...pie, barcode: null }])).not.toContain('<svg')
})
