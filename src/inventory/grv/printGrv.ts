import { backendClient } from '@/core/backendClient'
import { readByIds } from '@/core/readPages'
import { escapeHtml } from '@/shared/html'
import { dateTime, day, money } from '@/shared/officeText'
import { printHtmlInWindow } from '@/shared/printPage'
import { notify } from '@/ui/layers/toast'
import { lineTotals, type Voucher, voucherTotals } from './vouchers'

const letterheadOf = async ({ branch_id }: Voucher) => {
  const { data } = await backendClient
    .from('branches')
    .select(
      'name, business_display_name, registered_name, address, contact_phone, contact_email, vat_number, registration_number, logo_url, customers(name, registered_name, address, contact_phone, contact_email, vat_number, registration_number)',
    )
    .eq('id', branch_id ?? '')
    .single()
    .throwOnError()
  return data
}

const serialsOf = ({ lines }: Voucher) =>
  readByIds(
    lines.map(({ id }) => id),
    (ids, from, to) =>
      backendClient
        .from('grv_line_units')
        .select('grv_line_id, stock_units(serial_number)')
        .in('grv_line_id', ids)
        .order('id')
        .range(from, to),
  )

/** A voucher without its letterhead is still a voucher. */
const unless = <Read>(reading: Promise<Read>, what: string) =>
  reading.catch((error) => {
    console.warn(`[grv-print] ${what} lookup failed`, error)
    return null
  })

const STYLE = `
@page { size: A4; margin: 14mm 12mm 16mm }
body { margin: 0; font: 9.5pt Arial, sans-serif; font-variant-numeric: tabular-nums; color: #111 }
header, footer, .facts { display: flex; justify-content: space-between; gap: 8mm }
h1 { margin: 0; font-size: 14pt } h2 { margin: 2mm 0 0; font-size: 12pt; text-align: right }
header img { max-width: 55mm; max-height: 18mm }
.facts { flex-wrap: wrap; margin: 6mm 0 } .facts div { width: 30% } .facts b { display: block }
table { width: 100%; border-collapse: collapse } th, td { padding: 1.5mm 1mm; border-bottom: 0.2mm solid #bbb; text-align: right }
th:first-child, td:first-child { text-align: left } tr { break-inside: avoid }
.totals { width: 75mm; margin: 5mm 0 5mm auto; break-inside: avoid } .totals tr:last-child td { border-top: 0.5mm solid #111; font-weight: bold }
.status { text-align: right; text-transform: uppercase } footer { margin-top: 8mm; color: #555 }`

/** The voucher on A4, for the file or for the supplier. */
export async function printGrv(voucher: Voucher): Promise<void> {
  const page = pageOf(voucher)
  if (!printHtmlInWindow(page)) {
    notify.error('Pop-up blocked', { description: 'Allow pop-ups to print the GRV' })
  }
  await page
}

async function pageOf(voucher: Voucher): Promise<string> {
  const [branch, serialUnits] = await Promise.all([
    unless(letterheadOf(voucher), 'header'),
    unless(serialsOf(voucher), 'serials'),
  ])
  const units = serialUnits ?? []
  const company = branch?.customers
  const text = (value: unknown) => escapeHtml(value === null || value === undefined ? '' : String(value))
  const name =
    branch?.business_display_name ||
    branch?.registered_name ||
    company?.registered_name ||
    company?.name ||
    (branch ?? voucher.branches)?.name
  const letterhead = [
    branch?.address || company?.address,
    (branch?.contact_phone || company?.contact_phone) &&
      `Tel: ${branch?.contact_phone || company?.contact_phone}`,
    branch?.contact_email || company?.contact_email,
    (branch?.vat_number || company?.vat_number) && `VAT: ${branch?.vat_number || company?.vat_number}`,
    (branch?.registration_number || company?.registration_number) &&
      `Reg: ${branch?.registration_number || company?.registration_number}`,
  ].filter(Boolean)
  const totals = voucherTotals(voucher.lines, voucher.freight_amount)
  const facts: [string, string | null | undefined][] = [
    ['GRV #', voucher.grv_number],
    ['Supplier', voucher.fin_suppliers?.name],
    ['Supplier Invoice #', voucher.supplier_invoice_number],
    ['Date Received', day(voucher.received_date ?? voucher.created_at)],
    ['Branch', voucher.branches?.name],
    ['Freight', money(voucher.freight_amount ?? 0)],
  ]
  const rows = voucher.lines.map((line) => {
    const { net, total } = lineTotals(line)
    const serials = units.flatMap(({ grv_line_id, stock_units }) =>
      grv_line_id === line.id && stock_units?.serial_number ? [stock_units.serial_number] : [],
    )
    const cells = [
      line.product_name,
      line.quantity_ordered ?? 0,
      line.quantity_received ?? 0,
      line.free_qty ?? 0,
      ...[line.unit_cost, line.trade_disc, line.rebate_disc, line.other_disc, net].map((value) =>
        money(value ?? 0),
      ),
    ]
    return `<tr>${cells.map((cell) => `<td>${text(cell)}</td>`).join('')}<td><b>${money(total)}</b></td></tr>${
      serials.length ? `<tr><td colspan="10">Serials: ${text(serials.join(', '))}</td></tr>` : ''
    }`
  })
  const sums: [string, number][] = [
    ['Trade Discount', totals.trade],
    ['Rebate Discount', totals.rebate],
    ['Other Discount', totals.other],
    ['Freight', totals.freight],
    ['Net Amount (excl VAT)', totals.net],
    ['VAT', totals.tax],
    ['Invoice Total (incl VAT)', totals.total],
  ]
  return `<!doctype html><html><head><meta charset="utf-8"><title>${text(voucher.grv_number)}</title>
<style>${STYLE}</style></head><body>
<header><div><h1>${text(name)}</h1>${letterhead.map((line) => `<div>${text(line)}</div>`).join('')}</div>
<div>${branch?.logo_url ? `<img src="${text(branch.logo_url)}" alt="">` : ''}<h2>Goods Received Voucher</h2>
<div class="status">${text(voucher.status)}</div><div>Printed: ${dateTime(new Date().toISOString())}</div></div></header>
<div class="facts">${facts.map(([label, value]) => `<div><b>${label}</b>${text(value || '—')}</div>`).join('')}</div>
<table><thead><tr>${[
    'Product',
    'Ord',
    'Recv',
    'Free',
    'Unit Cost',
    'Trade',
    'Rebate',
    'Other',
    'Net (excl)',
    'Total (incl)',
  ]
    .map((title) => `<th>${title}</th>`)
    .join('')}</tr></thead><tbody>${rows.join('')}</tbody></table>
<table class="totals">${sums.map(([label, value]) => `<tr><td>${label}</td><td>${money(value)}</td></tr>`).join('')}</table>
${voucher.notes ? `<p>Notes: ${text(voucher.notes)}</p>` : ''}
<footer><span>${text(name)}</span><span>GRV ${text(voucher.grv_number)}</span></footer></body></html>`
}
