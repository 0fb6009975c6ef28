import { backendClient } from '@/core/backendClient'
import { formatReceiptMoney } from '@/printing/escpos/lines'
import { htmlLines, htmlRows, htmlRule, slipDay, slipPage } from '@/printing/slips/slipParts'
import { escapeHtml } from '@/shared/html'
import { printHtmlInHiddenFrame } from '@/shared/printPage'
import type { EmptiesVoucher } from './returns'

async function issuerOf(branchId: string): Promise<(string | null | undefined)[]> {
  const { data } = await backendClient
    .from('branches')
    .select('name, customers(name, trading_as)')
    .eq('id', branchId)
    .single()
    .throwOnError()
  return [data.customers?.trading_as || data.customers?.name || 'Store', data.name]
}

/** The customer's money: it needs the code, so it is drawn here and no other service hears of it. */
export async function printEmptiesVoucher(branchId: string, voucher: EmptiesVoucher): Promise<void> {
  const [issuer, { toString: drawQrCode }] = await Promise.all([issuerOf(branchId), import('qrcode')])
  printHtmlInHiddenFrame(
    emptiesSlip(issuer, voucher, await drawQrCode(voucher.voucher_code, { type: 'svg', width: 120 })),
  )
}

const emptiesSlip = (
  issuer: readonly (string | null | undefined)[],
  { voucher_code, amount, expires_at, items }: EmptiesVoucher,
  code: string,
) =>
  slipPage(
    'Empties Voucher',
    [
      `<div class="centre" style="text-transform: uppercase">${htmlLines(...issuer)}`,
      htmlRule,
      '<h1>Empties Voucher</h1>',
      htmlRule,
      htmlRows(
        items.map(({ name, qty, total_amount }) => [
          escapeHtml(`${qty} x ${name}`),
          formatReceiptMoney(total_amount),
        ]),
      ),
      htmlRule,
      `<b class="large">${escapeHtml(voucher_code)}</b>`,
      code,
      `<b class="large">${formatReceiptMoney(amount)}</b>`,
      htmlRule,
      htmlLines('Redeem at till on next purchase'),
      `<div class="small">Expires: ${slipDay(new Date(expires_at))}</div>`,
      '</div>',
    ].join(''),
  )
