import { backendClient } from '@/core/backendClient'
import { callServerFunction } from '@/core/serverFunctions'
import { updateExpected } from '@/core/writes'

export const suggestionsOf = (branchId: string) => () =>
  backendClient
    .from('purchase_order_suggestions')
    .select('*, products!inner(name, sku), supplier:fin_suppliers(name)')
    .eq('branch_id', branchId)
    .eq('status', 'pending')

const LOOKBACK_DAYS = 30
const COVER_DAYS = 14

export const runEngine = (tenant_id: string, branch_id: string) =>
  callServerFunction('suggest-purchase-orders', {
    tenant_id,
    branch_id,
    lookback_days: LOOKBACK_DAYS,
    cover_days: COVER_DAYS,
  })

export const changeSuggestedQuantity = (id: string, suggested_qty: number) =>
  updateExpected('purchase_order_suggestions', id, { status: 'pending' }, { suggested_qty })

export const dismissSuggestion = (id: string) =>
  updateExpected('purchase_order_suggestions', id, { status: 'pending' }, { status: 'dismissed' })
