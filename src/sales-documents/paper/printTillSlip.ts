import { backendClient } from '@/core/backendClient'
import { askAtTill } from '@/device/terminalProxy'
import { businessOnReceipt } from '@/printing/receiptBusiness'
import { printReceiptHtml } from '@/printing/receipts/receiptPage'
import { chooseReceiptTemplate } from '@/printing/receiptTemplate'

async function readSeller(branchId: string) {
  const { data: branch } = await backendClient
    .from('branches')
    .select('*, customers(*)')
    .eq('id', branchId)
    .single()
    .throwOnError()
  const { data: templates } = await backendClient
    .from('receipt_templates')
    .select()
    .eq('customer_id', branch.customer_id)
    .throwOnError()
  const template = chooseReceiptTemplate(templates, branchId)
  return { branch, company: branch.customers, template, tenantId: branch.customer_id, branchId }
}

/** The slip of a sale once more, on the printer of who sits in the office. */
export async function printTillSlip(branchId: string | null, clientSaleId: string): Promise<void> {
  const { data: sale } = await backendClient
    .from('sales')
    .select('id')
    .eq('client_sale_id', clientSaleId)
    .maybeSingle()
    .throwOnError()
  if (!branchId || !sale) throw new Error('The till has not sent this sale yet. Try again later.')
  const [{ fromBackend, receiptCopy }, stored, seller] = await Promise.all([
    import('@/pos/documents/storedReceipt'),
    askAtTill('read_sale', branchId, { saleId: sale.id }),
    readSeller(branchId),
  ])
  const business = businessOnReceipt({ ...seller, hasLoyalty: false })
  await printReceiptHtml(receiptCopy(business, fromBackend(stored)))
}
