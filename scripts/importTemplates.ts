import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { jsPDF } from 'jspdf'
import type { Mapped } from '../src/catalogue/import/columns'
import { CSV_IMPORT_ENTITIES, type ImportEntity } from '../src/catalogue/import/importEntities'
import {
  GUIDE_PATH,
  IMPORT_PROCESS_STEPS,
  IMPORT_QUALITY_CHECKLIST,
} from '../src/catalogue/import/importGuidance'
import { toCsv } from '../src/shared/csv'
import { roundCents } from '../src/shared/money'

/*
 * Writes the files that the import offers for download: `npx tsx scripts/importTemplates.ts`. Templates, samples and guide
 * follow the definitions, and the samples are one small company that can be imported whole.
 */

const PUBLIC = join(import.meta.dirname, '..', 'public')

const rand = (amount: number) => amount.toFixed(2)

function write(entity: ImportEntity, path: string, records: Mapped[]): void {
  const keys = CSV_IMPORT_ENTITIES[entity].fields.map(({ key }) => key)
  const rows = records.map((record) => keys.map((key) => record[key] ?? ''))
  writeFileSync(join(PUBLIC, path), `${toCsv([keys, ...rows], { byteOrderMark: false })}\r\n`)
}

const CATEGORIES = ['Burgers', 'Breakfast', 'Hot Drinks', 'Cold Drinks', 'Desserts']

/** SKU, name, category, price, cost, barcode. */
const PRODUCTS = [
  ['BUR-001', 'Classic Beef Burger', 'Burgers', 89, 34.5, '6001234500017'],
  ['BUR-002', 'Cheese Burger, double', 'Burgers', 119, 48, '6001234500024'],
  ['BRK-001', 'Farmhouse Breakfast', 'Breakfast', 95, 36, ''],
  ['HOT-001', 'Cappuccino', 'Hot Drinks', 34, 8.5, ''],
  ['HOT-002', 'Rooibos Tea', 'Hot Drinks', 26, 4, ''],
  ['COL-001', 'Still Water 500 ml', 'Cold Drinks', 18, 5.2, '6001234500031'],
  ['COL-002', 'Ginger Beer', 'Cold Drinks', 29, 11, '6001234500048'],
  ['DES-001', 'Malva Pudding', 'Desserts', 58, 17.5, '6001234500055'],
] as const

const products = PRODUCTS.map(([sku, name, category, price, cost, barcode], place) => ({
  legacy_id: `P-${1001 + place}`,
  sku,
  name,
  category,
  base_price_incl_vat: rand(price),
  cost_excl_vat: rand(cost),
  unit: 'each',
  barcode,
  is_active: 'true',
}))

const patrons = [
  ['Thandi Mokoena', '+27825550101', 'thandi@example.co.za', '1990-01-31', 120, 4350.5, 38],
  ['Pieter van Wyk', '+27825550102', 'pieter@example.co.za', '1984-07-12', 45, 1820, 15],
  ['Ayesha Patel', '+27825550103', '', '1996-11-03', 300, 9120.75, 71],
  ['Sipho Dlamini', '+27825550104', 'sipho@example.co.za', '1979-03-22', 10, 640, 6],
].map(([name, phone_number, email, date_of_birth, points, spend, visits], place) => ({
  legacy_id: `C-${2001 + place}`,
  name: String(name),
  phone_number: String(phone_number),
  email: String(email),
  date_of_birth: String(date_of_birth),
  loyalty_points: points!,
  lifetime_spend: rand(Number(spend)),
  visit_count: visits!,
}))

/** Of each sale the lines, as place among the products and quantity. */
const BASKETS: [product: number, quantity: number][][] = [
  [
    [0, 2],
    [6, 2],
  ],
  [
    [2, 1],
    [3, 1],
  ],
  [
    [1, 1],
    [5, 1],
  ],
  [
    [3, 2],
    [7, 2],
  ],
  [
    [0, 1],
    [5, 1],
  ],
  [
    [2, 2],
    [4, 2],
  ],
  [
    [1, 2],
    [6, 2],
  ],
  [
    [7, 1],
    [3, 1],
  ],
  [
    [0, 3],
    [5, 3],
  ],
  [
    [2, 1],
    [6, 1],
  ],
  [
    [1, 1],
    [4, 1],
  ],
  [
    [0, 1],
    [7, 1],
  ],
]
const WITHOUT_PATRON = [4, 9]
const FIRST_SALE = Date.UTC(2024, 2, 1)
const DAY_MS = 24 * 60 * 60 * 1000
const DAYS_BETWEEN = 2.5

const saleItems = BASKETS.flatMap((basket, sale) =>
  basket.map(([place, quantity], line) => {
    const product = products[place]!
    return {
      sale_legacy_id: `S-${5001 + sale}`,
      line_number: line + 1,
      product_legacy_id: product.legacy_id,
      product_sku: product.sku,
      description: product.name,
      quantity,
      unit_price_incl_vat: product.base_price_incl_vat,
      line_total_incl_vat: rand(quantity * Number(product.base_price_incl_vat)),
    }
  }),
)

const sales = BASKETS.map((_, sale) => {
  const legacy_id = `S-${5001 + sale}`
  const total = saleItems
    .filter((line) => line.sale_legacy_id === legacy_id)
    .reduce((sum, line) => sum + Number(line.line_total_incl_vat), 0)
  const subtotal = roundCents(total / 1.15)
  const day = new Date(FIRST_SALE + sale * DAYS_BETWEEN * DAY_MS).toISOString().slice(0, 10)
  return {
    legacy_id,
    order_number: `ORD-${101 + sale}`,
    sale_date: `${day} ${12 + (sale % 8)}:30:00`,
    total_incl_vat: rand(total),
    subtotal_excl_vat: rand(subtotal),
    tax_amount: rand(total - subtotal),
    discount_amount: rand(0),
    payment_method: sale % 3 === 0 ? 'cash' : 'card',
    patron_legacy_id: WITHOUT_PATRON.includes(sale) ? '' : patrons[sale % patrons.length]!.legacy_id,
    waiter_code: String(11 + (sale % 3)),
    table_number: String(1 + (sale % 6)),
  }
})

const barcodes = [
  {
    sku: 'BUR-001',
    product_name: products[0]!.name,
    barcode: '6001234500116',
    pack_qty: 1,
    label: 'Single',
  },
  { sku: '', product_name: products[3]!.name, barcode: '6001234500123', pack_qty: 1, label: '' },
  {
    sku: 'BUR-001',
    product_name: products[0]!.name,
    barcode: '16001234500113',
    pack_qty: 12,
    label: 'Case of 12',
  },
]

const SAMPLES: Record<ImportEntity, Mapped[]> = {
  categories: CATEGORIES.map((name, place) => ({
    legacy_id: `CAT-${place + 1}`,
    name,
    display_order: place + 1,
    is_active: 'true',
  })),
  products,
  patrons,
  sales,
  sale_items: saleItems,
  barcodes,
}

function writeGuide(): void {
  const pdf = new jsPDF({ unit: 'mm', format: 'a4' })
  // A file that is written again stays the same.
  pdf.setCreationDate(new Date(FIRST_SALE))
  pdf.setFileId('0'.repeat(32))
  let top = 20
  const line = (text: string, size: number, style: 'bold' | 'normal', left = 18) => {
    pdf.setFont('helvetica', style).setFontSize(size)
    // The built-in typeface knows no arrows.
    const lines = pdf.splitTextToSize(text.replaceAll('→', '>'), 192 - left) as string[]
    pdf.text(lines, left, top)
    top += lines.length * size * 0.42 + 1.4
  }
  line('Importing your data', 18, 'bold')
  top += 2
  for (const { n, title, detail } of IMPORT_PROCESS_STEPS) {
    line(`${n}. ${title}`, 11, 'bold')
    line(detail, 9.5, 'normal', 23)
  }
  top += 4
  line('Before you upload', 13, 'bold')
  for (const { text } of IMPORT_QUALITY_CHECKLIST) line(`•  ${text}`, 9.5, 'normal')
  writeFileSync(join(PUBLIC, GUIDE_PATH), Buffer.from(pdf.output('arraybuffer')))
}

mkdirSync(join(PUBLIC, 'import-templates'), { recursive: true })
for (const { entity, templatePath, samplePath } of Object.values(CSV_IMPORT_ENTITIES)) {
  write(entity, templatePath, entity === 'barcodes' ? barcodes : SAMPLES[entity].slice(0, 1))
  write(entity, samplePath, SAMPLES[entity])
}
writeGuide()
