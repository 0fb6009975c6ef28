/*
 * Turns one sales report into a complete HTML document, returned as a string with its styles
 * inside. The kind picks a builder in CONTENTS, which reduces the report to formatted text:
 * labelled figures and tables of string cells. reportPage then sets the figures into the markup
 * and hands each table to htmlTable. The builders format numbers but don't escape; names and other
 * cells are escaped at the moment they enter the markup, so a builder that escaped too would show
 * entities on paper.
 */
import { format } from 'date-fns'
import { formatQuantity } from '@/printing/escpos/lines'
import { onShopClock } from '@/shared/clockTime'
import { escapeHtml } from '@/shared/html'
import { formatMoney } from '@/shared/money'
import {
  averageOf,
  averageSale,
  breakdownOf,
  discountText,
  REPORTS,
  type ReportInput,
  type ReportKind,
  sumOf,
} from './reportKinds'
import type { SalesReport } from './salesReport'

/**
 * Every row has as many cells as head. The total row has fewer: its first cell spans the word
 * columns, so total holds head.length - words texts. For products that is 7 - 4 = 3, and a column
 * without a sum still needs an empty text to keep the others in place.
 */
interface Table {
  heading: string
  head: string[]
  rows: string[][]
  /** An empty cell in front belongs to the word "TOTAL". */
  total?: string[]
  /** How many columns from the left are words. */
  words: number
}

/**
 * The style lays figures out in four columns, so a fifth would start a second line.
 */
interface Content {
  figures: [label: string, value: string][]
  tables: Table[]
}

const CONTENTS: Record<ReportKind, (report: SalesReport) => Content> = {
  sales: (report) => {
    const { totals, methods } = report
    // The first row of the breakdown is dropped because the table below opens with its own
    // subtotal row. This relies on the order in which breakdownOf gives its rows.
    const [, ...breakdown] = breakdownOf(report)
    // Without sales the share is 0.0 instead of the NaN that 0 / 0 would give. Card sales of 36 in
    // a total of 112 come to 32.1.
    const share = (total: number) => (totals.total === 0 ? 0 : (total / totals.total) * 100).toFixed(1)
    return {
      figures: [
        ['Transactions', String(totals.count)],
        ['Total Sales', formatMoney(totals.total)],
        ['VAT (15%)', formatMoney(totals.vat)],
        ['Avg Basket', formatMoney(averageSale(totals))],
      ],
      tables: [
        {
          heading: 'Financial Breakdown',
          head: ['Line', 'Amount'],
          rows: [['Subtotal (excl. VAT)', formatMoney(totals.subtotal)], ...breakdown],
          total: [formatMoney(totals.total)],
          words: 1,
        },
        {
          heading: 'By Payment Method',
          head: ['Method', 'Transactions', 'Total', '% of Total'],
          rows: methods.map(({ method, count, total }) => [
            method.toUpperCase(),
            String(count),
            formatMoney(total),
            `${share(total)}%`,
          ]),
          words: 1,
        },
      ],
    }
  },
  products: ({ products }) => {
    // Quantities can be fractions such as 1.25 and are below zero where more came back than was
    // sold, so this sum isn't a count of lines.
    const items = products.reduce((sum, { quantity }) => sum + quantity, 0)
    const revenue = sumOf(products.map((product) => product.revenue))
    return {
      figures: [
        ['Unique Products', String(products.length)],
        ['Items Sold', formatQuantity(items)],
        ['Revenue', formatMoney(revenue)],
        ['Avg Item Price', formatMoney(averageOf(revenue, items))],
      ],
      tables: [
        {
          heading: 'Product Sales (Best to Worst)',
          head: ['#', 'Product', 'SKU', 'Category', 'Qty', 'Revenue', 'Avg Price'],
          rows: products.map(({ name, sku, category, quantity, revenue }, at) => [
            String(at + 1),
            name ?? 'Unknown',
            sku || '—',
            category || '—',
            formatQuantity(quantity),
            formatMoney(revenue),
            formatMoney(averageOf(revenue, quantity)),
          ]),
          total: [formatQuantity(items), formatMoney(revenue), ''],
          words: 4,
        },
      ],
    }
  },
  // The rank is the position in the list, so the order has to be right before the report gets
  // here. Inside the row callback count and total are those of one person and hide the sums of the
  // same name, which the total row uses. The orders go along to averageSale because goods brought
  // back raise count but not orders.
  staff: ({ staff }) => {
    const count = sumOf(staff.map((person) => person.count))
    const total = sumOf(staff.map((person) => person.total))
    return {
      figures: [
        ['Active Staff', String(staff.length)],
        ['Transactions', String(count)],
        ['Total Sales', formatMoney(total)],
        ['Avg per Staff', formatMoney(averageOf(total, staff.length))],
      ],
      tables: [
        {
          heading: 'Staff Performance Ranking',
          head: ['Rank', 'Staff Member', 'Transactions', 'Total Sales', 'Avg Basket', 'Discounts Given'],
          rows: staff.map(({ name, count, orders, total, discount }, at) => [
            String(at + 1),
            name ?? 'Unknown',
            String(count),
            formatMoney(total),
            formatMoney(averageSale({ total, count, orders })),
            discountText(discount),
          ]),
          total: [String(count), formatMoney(total), '', ''],
          words: 2,
        },
      ],
    }
  },
}

/**
 * The total row needs !important: the selector for even rows is more specific and would otherwise
 * paint it grey. Cells stand to the right unless they have the class "word". The last rule asks
 * the browser to keep background colours on paper, which it may otherwise leave out.
 */
const STYLE = `@page { size: A4; margin: 18mm }
body { margin: 0; color: #111827; font: 12px/1.4 sans-serif }
header { display: flex; justify-content: space-between; padding-bottom: 10px; border-bottom: 3px solid #1d4ed8 }
header div:last-child { text-align: right }
h1 { margin: 0; font-size: 22px }
h2 { margin: 24px 0 8px; padding-bottom: 4px; border-bottom: 2px solid #1d4ed8; font-size: 14px }
dl { display: grid; grid-template-columns: repeat(4, 1fr); gap: 8px; margin: 18px 0 0 }
dl div { padding: 8px 10px; border: 1px solid #d1d5db }
dt { font-size: 10px; text-transform: uppercase }
dd { margin: 0; font-size: 18px; font-weight: 700 }
table { width: 100%; border-collapse: collapse; font-variant-numeric: tabular-nums }
th, td { padding: 5px 6px; text-align: right }
th { font-size: 10px; text-transform: uppercase }
.word { text-align: left }
tr { break-inside: avoid }
tbody tr:nth-child(even) { background: #f3f4f6 }
.total { background: #dbeafe !important; font-weight: 700 }
footer { margin-top: 24px; padding-top: 8px; border-top: 1px solid #d1d5db; font-size: 10px; text-align: center }
* { print-color-adjust: exact }`

/** The report as a page of A4, which the browser's print dialog also saves as a file. */
export function reportPage({ kind, period, branchName, report }: ReportInput): string {
  const { title } = REPORTS[kind]
  const { figures, tables } = CONTENTS[kind](report)
  const branch = escapeHtml(branchName || 'Branch')
  // Taken once, so that the head and the foot show the same minute.
  const now = format(onShopClock(), 'dd MMM yyyy HH:mm')
  // The labels are constants from CONTENTS and go in as they are; the values are escaped.
  const cells = figures.map(([label, value]) => `<div><dt>${label}</dt><dd>${escapeHtml(value)}</dd></div>`)
  return `<!doctype html><html lang="en"><head><meta charset="utf-8"><title>${title} — ${period}</title>
<style>${STYLE}</style></head><body>
<header><div><h1>${title}</h1>${branch} · ${period}</div><div><b>TILLORA</b><br>Printed ${now}</div></header>
<dl>${cells.join('')}</dl>
${tables.map(htmlTable).join('')}
<footer>Generated by Tillora · ${branch} · ${now}</footer></body></html>`
}

function htmlTable({ heading, head, rows, total, words }: Table): string {
  // Head and body share this, so a heading is aligned like its column. With words = 2 the cells at
  // 0 and 1 stand left and the rest right.
  const line = (tag: 'th' | 'td', texts: string[]) =>
    texts
      .map((text, at) => `<${tag}${at < words ? ' class="word"' : ''}>${escapeHtml(text)}</${tag}>`)
      .join('')
  // Stays undefined where a table has no total, and the row is then left out altogether.
  const sums = total?.map((text) => `<td>${escapeHtml(text)}</td>`).join('')
  return `<h2>${heading}</h2><table><thead><tr>${line('th', head)}</tr></thead><tbody>
${rows.map((row) => `<tr>${line('td', row)}</tr>`).join('')}
${sums === undefined ? '' : `<tr class="total"><td class="word" colspan="${words}">TOTAL</td>${sums}</tr>`}</tbody></table>`
}
