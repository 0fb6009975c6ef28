import { hashKey, useQuery } from '@tanstack/react-query'
import type { PeriodPresetKey } from '@/frame/output/periodPresets'
import { useNarrowing } from '@/ui/dataTable/tableView'
import { useAddress } from '@/ui/useAddress'
import { askReport } from '../report/askReport'
import { sumOf } from '../report/columns'
import { readReport } from '../report/readReport'
import type { ReportReply, ReportScope } from '../report/report'
import { useReportPeriod } from '../report/useReportPeriod'
import type { SaleKind } from './saleList'
import { SALES_SUMMARY, type SaleSums } from './salesSummary'

interface Named {
  id: string
  name: string
}

type Place = Pick<ReportScope, 'customerId' | 'branchId'>

/** The days of a list that is read row by row, and the branches that it covers. */
export function useListScope(place: Place, initial: PeriodPresetKey) {
  const period = useReportPeriod(initial)
  const scope: ReportScope = { ...place, from: period.from, to: period.to }
  const { data, error, refetch } = useQuery({
    queryKey: ['reports', 'branches', place],
    queryFn: async () => ((await askReport('branches', scope, {})) as ReportReply<Named>).rows,
  })
  return { period, scope, branches: data, error, retry: refetch }
}

/** Addresses are typed and cut off, and this goes into a filter. */
const readId = (text: string | null) => (text && /^[\da-f-]{36}$/i.test(text) ? text : '')

/** The same for receipts, with their sums for what the table of that name is narrowed to. */
export function useSales(place: Place, initial: PeriodPresetKey, table: string, kind: SaleKind = 'all') {
  const list = useListScope(place, initial)
  const { scope } = list
  const { search, valuesOf } = useNarrowing(table)
  const [params, change] = useAddress()
  const person = readId(params.get('person'))
  const sellers = useQuery({
    queryKey: ['reports', 'sellers', scope],
    queryFn: async () => ((await askReport('sellers', scope, {})) as ReportReply<Named>).rows,
  })
  const chosen = valuesOf('branch_id')
  const options = {
    ...(search.trim() && { search }),
    ...(chosen.length > 0 && { branches: chosen }),
    ...(person && { person }),
    ...(kind !== 'all' && { kind }),
  }
  const summary = useQuery({
    queryKey: ['reports', SALES_SUMMARY.id, scope, options],
    queryFn: () => readReport(SALES_SUMMARY, scope, askReport, options),
    // Figures of other days or another company must not stand here for a moment.
    placeholderData: (before, query) =>
      hashKey([query?.queryKey[2]]) === hashKey([scope]) ? before : undefined,
  })

  const everySum = summary.data?.rows ?? []
  const isChosen = (filter: string, value: string) => {
    const values = valuesOf(filter)
    return values.length === 0 || values.includes(value)
  }
  const sums = everySum.filter(
    ({ type, method }) => isChosen('order_type', type) && isChosen('payment_method', method),
  )
  return {
    ...list,
    person,
    choosePerson: (id: string) =>
      change((now) => {
        if (id) now.set('person', id)
        else now.delete('person')
      }),
    sellers: sellers.data ?? [],
    error: list.error ?? summary.error,
    retry: () => Promise.all([list.retry(), summary.refetch()]),
    /** Undefined until they are known. */
    sums: summary.data && sums,
    undecided: summary.data?.undecided ?? 0,
    types: [...new Set(everySum.map(({ type }) => type))].sort(),
    methods: [...new Set(everySum.map(({ method }) => method))].sort(),
  }
}

export type SaleFigure = Exclude<keyof SaleSums, 'day' | 'type' | 'method'>

export const totalOf = (sums: readonly SaleSums[] | undefined, figure: SaleFigure) =>
  sums && sumOf(sums, figure)
