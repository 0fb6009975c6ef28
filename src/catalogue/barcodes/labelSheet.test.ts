import { expect, it } from 'vitest'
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
    lines: [...label.children].map((line) => line.textContent),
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
