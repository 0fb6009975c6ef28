import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { saveRow } from '@/core/writes'
import { roundCents } from '@/shared/money'
import { count } from '@/shared/officeText'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'
import { type Account, chartOf } from '../ledger/accounts'

export const fixedAssetsOf = (bookId: string) => ({
  queryKey: ['fixed_assets', bookId],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('fixed_assets')
        .select()
        .eq('book_id', bookId)
        .order('asset_code')
        .order('id')
        .range(from, to),
    ),
})
export type FixedAsset = Awaited<ReturnType<ReturnType<typeof fixedAssetsOf>['queryFn']>>[number]

const SHOWN_RUNS = 8

export const depreciationRunsOf = (bookId: string) => ({
  queryKey: ['depreciation_runs', bookId],
  async queryFn() {
    const { data } = await backendClient
      .from('depreciation_runs')
      .select('id, period_end_date, assets_count, total_depreciation')
      .eq('book_id', bookId)
      .order('period_end_date', { ascending: false })
      .limit(SHOWN_RUNS)
      .throwOnError()
    return data
  },
})
export type DepreciationRun = Awaited<ReturnType<ReturnType<typeof depreciationRunsOf>['queryFn']>>[number]

function ofAssets(accounts: readonly Account[]) {
  const of = (code: string) => accounts.find(({ account_code }) => account_code === code)
  return { cost: of('1180'), depreciation: of('1190') }
}

/** Where assets stand in the books: what they cost, and what was taken off them. */
export const assetAccountsOf = (bookId: string) => ({
  ...chartOf(bookId),
  select: ofAssets,
})

export const netValue = ({ purchase_cost, accumulated_depreciation }: FixedAsset) =>
  roundCents(purchase_cost - accumulated_depreciation)

export const monthlyDepreciation = (asset: FixedAsset) =>
  (asset.purchase_cost - asset.residual_value) / asset.useful_life_months

/** Of the assets that are still in use. */
export function totalsOf(assets: readonly FixedAsset[]) {
  const used = assets.filter(({ is_disposed }) => !is_disposed)
  const cost = roundCents(used.reduce((sum, asset) => sum + asset.purchase_cost, 0))
  const depreciation = roundCents(used.reduce((sum, asset) => sum + asset.accumulated_depreciation, 0))
  return { count: used.length, cost, depreciation, net: roundCents(cost - depreciation) }
}

export const assetsText = (number: number) => (number === 1 ? '1 asset' : `${count(number)} assets`)

/** How long the revenue service lets each class of assets last, and what it leaves of the cost. */
export const DEPRECIATION_PRESETS = [
  { label: 'Buildings', months: 240, residualPercent: 0 },
  { label: 'Motor Vehicles', months: 60, residualPercent: 10 },
  { label: 'Office Equipment', months: 72, residualPercent: 0 },
  { label: 'Computer Equipment', months: 36, residualPercent: 0 },
  { label: 'Furniture & Fittings', months: 72, residualPercent: 0 },
  { label: 'Machinery', months: 60, residualPercent: 5 },
  { label: 'Leasehold Improvements', months: 60, residualPercent: 0 },
]

export const USUAL_LIFE_MONTHS = 60

export const assetSchema = z.object({
  asset_code: z.string(),
  name: z.string().check(z.trim(), z.minLength(1, 'Enter the name')),
  description: z.string(),
  purchase_date: z.string().check(z.minLength(1, 'Enter the day')),
  purchase_cost: z.number('Enter what it cost').check(z.positive('Enter what it cost')),
  residual_value: z.nullable(z.number()),
  useful_life_months: z.nullable(z.number()),
})

export const registerAsset = (bookId: string) => (change: RecordChange<z.output<typeof assetSchema>>) => {
  const { residual_value, useful_life_months } = change.values
  return saveRow('fixed_assets', { book_id: bookId, depreciation_method: 'straight_line' })({
    ...change,
    changes: {
      ...change.changes,
      residual_value: residual_value ?? 0,
      useful_life_months: useful_life_months || USUAL_LIFE_MONTHS,
    },
  })
}

interface RunReply {
  error?: string
  assets_depreciated: number
  total_depreciation: number
}

export const runDepreciation = (bookId: string) => async (periodEnd: string) => {
  const { data } = await backendClient
    .rpc('fn_run_depreciation', { p_book_id: bookId, p_period_end_date: periodEnd })
    .throwOnError()
  const reply = data as unknown as RunReply
  if (reply.error) throw new Error(reply.error)
  return reply
}

export async function reverseDepreciation(runId: string, reason: string) {
  await backendClient.rpc('reverse_depreciation', { _run_id: runId, _reason: reason }).throwOnError()
}

export const disposalSchema = z.object({
  disposed_amount: z.number('Enter 0 if it brought nothing'),
  disposed_date: z.string().check(z.minLength(1, 'Enter the day')),
})

export const disposeAsset =
  ({ id }: FixedAsset) =>
  async ({ values }: RecordChange<z.output<typeof disposalSchema>>) => {
    await backendClient
      .rpc('dispose_asset', { _asset_id: id, _amount: values.disposed_amount, _date: values.disposed_date })
      .throwOnError()
  }

/** Nothing was posted of it yet. Registered with a wrong cost or life, it can be registered anew. */
export const mayRemove = ({ accumulated_depreciation, is_disposed }: FixedAsset) =>
  accumulated_depreciation === 0 && !is_disposed

export async function removeAsset({ id }: FixedAsset) {
  await backendClient.rpc('remove_asset', { _asset_id: id }).throwOnError()
}
