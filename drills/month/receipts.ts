/*
 * Checks a sample of the month's sales by reading each back through its till, building the
 * customer's copy with the app's own code and comparing it with the receipt the drill kept.
 */
import { expect } from 'vitest'
import { fromBackend, receiptCopy } from '@/pos/documents/storedReceipt'
import { sastDateString } from '@/shared/tradingDay'
import { rand } from './money'
import type { Month } from './play'

const SELLER = { businessName: 'Padstal', vatRate: 15 } as Parameters<typeof receiptCopy>[0]
/**
 * Positions are counted over all sales, so a lunch that falls on a seventh place is dropped and
 * not replaced.
 */
const EACH = 7

/** What a customer reads on the copy of his slip, here and there. */
export async function expectReceipts({ sold }: Month): Promise<void> {
  for (const { id, receipt, shift, soldOn } of sold.filter(
    ({ receipt }, at) => !receipt.isLunch && at % EACH === 0,
  )) {
    const copy = receiptCopy(SELLER, fromBackend(await shift.till.ask('read_sale', { saleId: id! })))
    expect({ ...copy, day: sastDateString(copy.date) }).toMatchObject({
      total: rand(receipt.total),
      vatAmount: rand(receipt.vat),
      subtotal: rand(receipt.total - receipt.vat),
      discountAmount: receipt.discount ? rand(receipt.discount) : undefined,
      tipAmount: receipt.tip ? rand(receipt.tip) : undefined,
      day: soldOn,
      copyLabel: receipt.isVoid ? 'COPY OF A VOIDED SALE' : 'COPY',
    })
    // Sorted text makes the order of lines irrelevant: two at 26.75 rand read "2 Cola 53.5" on
    // both sides.
    const lines = (of: { name: string; quantity: number; subtotal: number }[]) =>
      of.map(({ name, quantity, subtotal }) => `${quantity} ${name} ${subtotal}`).toSorted()
    expect(lines(copy.items)).toEqual(
      lines(
        receipt.lines.map(({ name, amount, total }) => ({
          name,
          quantity: amount / 1000,
          subtotal: rand(total),
        })),
      ),
    )
  }
}
