import { useQueryClient } from '@tanstack/react-query'
import { callServerFunction, type FunctionInput } from '@/core/serverFunctions'
import { type SaveOptions, useSave } from '@/ui/record/useSave'

/** Names in queries of all that a step of a document may change. */
export const DOCUMENT_LISTS = [
  'quotes',
  'sales_order_list',
  'sales_orders',
  'picking_slip_list',
  'picking_slips',
  'delivery_notes',
  'sales_invoices',
  'fin_customers',
  'branch_stock',
]

/** What moves goods or money is done by the server, each step whole and once. */
export const actOnDocument = (step: FunctionInput<'sales-documents'>) =>
  callServerFunction('sales-documents', step, { mustConfirm: true })

/** A step from a button. After a refusal the lists are read again, too: somebody else may have taken it meanwhile. */
export function useDocumentStep<Input = void, Done = unknown>(
  step: (input: Input) => Promise<Done>,
  { onFailed, ...options }: Omit<SaveOptions<Input, Done>, 'refresh'> = {},
) {
  const client = useQueryClient()
  return useSave(step, {
    ...options,
    refresh: DOCUMENT_LISTS,
    onFailed(error) {
      for (const key of DOCUMENT_LISTS) void client.invalidateQueries({ queryKey: [key] })
      return onFailed?.(error) ?? false
    },
  })
}
