import { callServerFunction, type FunctionInput } from '@/core/serverFunctions'

/** Names in queries of all that a step of a document may change. */
export const DOCUMENT_LISTS = [
  'quotes',
  'sales_order_list',
  'sales_orders',
  'delivery_notes',
  'sales_invoices',
  'fin_customers',
  'branch_stock',
]

/** What moves goods or money is done by the server, each step whole and once. */
export const actOnDocument = (step: FunctionInput<'sales-documents'>) =>
  callServerFunction('sales-documents', step, { mustConfirm: true })
