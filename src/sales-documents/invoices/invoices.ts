import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { callServerFunction } from '@/core/serverFunctions'
import { addDays } from '@/shared/tradingDay'
import type { Client } from '../clients/clients'
import { copyOfLine } from '../lines/copiedLines'
import { type DocumentLine, writtenLines } from '../lines/documentLines'
import { nextNumber } from '../nextNumber'

/** A line may bill an item of a delivery note that was made by hand: its goods have left already. */
export interface InvoiceLine extends DocumentLine {
  delivery_note_item_id?: string | null
}

/** One line of the paper. */
export const LONGEST_REFERENCE = 100

export interface NewInvoice {
  /** Made before the first attempt: a repeat after a lost answer finds the invoice. */
  id: string
  bookId: string
  branchId?: string | null
  clientId: string
  invoiceDate: string
  dueDate: string
  deliveryDate: string
  deliveryAddress: string
  /** The client's own, such as the number of his order. It stands on the paper. */
  reference?: string
  /** For the office. */
  notes?: string
  lines: readonly InvoiceLine[]
}

export function createInvoice(invoice: NewInvoice, override: boolean) {
  return callServerFunction('sales-documents', {
    action: 'invoice',
    invoiceId: invoice.id,
    bookId: invoice.bookId,
    branchId: invoice.branchId,
    clientId: invoice.clientId,
    invoiceDate: invoice.invoiceDate || null,
    dueDate: invoice.dueDate || null,
    deliveryDate: invoice.deliveryDate || null,
    deliveryAddress: invoice.deliveryAddress.trim() || null,
    reference: invoice.reference?.trim() || null,
    notes: invoice.notes?.trim() || null,
    lines: writtenLines(invoice.lines).map((line) => ({
      product_id: line.product_id,
      delivery_note_item_id: line.delivery_note_item_id,
      description: line.description,
      quantity: line.quantity,
      unit_price_excl: line.unit_price_excl,
      discount_percent: line.discount_percent,
      vat_rate: (line.vat_rate === 0 ? 0 : 15) as 0 | 15,
      unit_ids: line.unit_ids,
      batch_id: line.batch_id,
    })),
    override,
  })
}

async function readInvoiceLines(id: string) {
  const { data } = await backendClient
    .from('sales_invoice_lines')
    .select('*, product:products(tracking_mode, sku)')
    .eq('invoice_id', id)
    .order('line_no')
    .throwOnError()
  return data
}

export const copyOfInvoice = async (id: string) => (await readInvoiceLines(id)).map(copyOfLine)

/**
 * What a credit note gives back of an invoice. Its lines come to the very cent that was charged, discounts and the parts of
 * an order included: a cent more would be refused.
 */
export async function creditOfInvoice(id: string): Promise<DocumentLine[]> {
  const lines = await readInvoiceLines(id)
  return lines.map((line) => {
    const charged = (line.line_total_excl ?? 0) + (line.vat_amount ?? 0)
    const vat = 1 + (line.vat_rate ?? 0) / 100
    return copyOfLine({ ...line, unit_price_excl: charged / vat / line.quantity, discount_percent: 0 })
  })
}

/** Without terms there is no day by which he has to pay. */
export const dueDateOf = (invoiceDate: string, client: Pick<Client, 'payment_terms_days'> | undefined) =>
  invoiceDate && client?.payment_terms_days ? addDays(invoiceDate, client.payment_terms_days) : ''

interface Address {
  address_type: string | null
  line1: string | null
  line2: string | null
  city: string | null
  province: string | null
  postal_code: string | null
  country: string | null
  is_default: boolean
}

/** Where goods go when nobody says otherwise: a delivery address before a physical one, and his usual one first. */
export function deliveryAddressOf(addresses: readonly Address[], fallback: string | null): string {
  const ofType = (type: string) => addresses.filter(({ address_type }) => address_type === type)
  const found = [ofType('delivery'), ofType('physical'), addresses]
    .flatMap((group) => [group.find(({ is_default }) => is_default), group[0]])
    .find(Boolean)
  if (!found) return fallback ?? ''
  const { line1, line2, city, province, postal_code, country } = found
  return [line1, line2, [city, province].filter(Boolean).join(', '), postal_code, country]
    .filter(Boolean)
    .join('\n')
}

export async function readDeliveryAddress({ id, address }: Pick<Client, 'id' | 'address'>): Promise<string> {
  const { data } = await backendClient
    .from('client_addresses')
    .select('address_type, line1, line2, city, province, postal_code, country, is_default')
    .eq('client_id', id)
    .order('created_at')
    .throwOnError()
  return deliveryAddressOf(data, address)
}

const quickClientDefaults = {
  client_type: 'trade',
  payment_terms_days: 30,
  credit_limit: 0,
  credit_status: 'open',
  is_active: true,
}

export interface QuickClient {
  id: string
  name: string
  email: string
  phone: string
  vatNumber: string
}

export async function createQuickClient(
  { id, name, email, phone, vatNumber }: QuickClient,
  { tenantId, branchId }: PartialPlace,
): Promise<void> {
  if (!tenantId) throw new Error('No company selected')
  await backendClient
    .from('fin_customers')
    .insert({
      ...quickClientDefaults,
      id,
      tenant_id: tenantId,
      customer_id: tenantId,
      branch_id: branchId ?? null,
      name,
      client_code: await nextNumber({ tenantId, branchId }, 'client'),
      email: email || null,
      phone: phone || null,
      vat_number: vatNumber || null,
    })
    .throwOnError()
}
