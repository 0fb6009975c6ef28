/*
 * Lists the latest price changes of a product, newest first, with who made each and whether the
 * price rose or fell. The reading drops cost rows that merely accompany a new sell price, so the
 * number in the text counts what is shown, not what was read.
 */
import { useQuery } from '@tanstack/react-query'
import { ArrowDown, ArrowUp, Minus } from 'lucide-react'
import { backendClient } from '@/core/backendClient'
import { dateTime, money } from '@/shared/officeText'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import type { StockCardTabProps } from '../stockCardTabs'

/** Years of them, for most products. */
const SHOWN = 200

/**
 * A field without an entry here is shown under its raw name.
 */
const FIELDS: Record<string, string> = {
  retail_incl: 'Sell Price (Incl VAT)',
  base_price: 'Cost / Base Price',
}

/**
 * Rows of the same moment are ordered by id, which keeps their order the same from one reading to
 * the next.
 */
async function readPriceChanges(productId: string) {
  const { data } = await backendClient
    .from('price_change_history')
    .select('id, field, old_value, new_value, changed_by_email, source, changed_at')
    .eq('product_id', productId)
    .order('changed_at', { ascending: false })
    .order('id')
    .limit(SHOWN)
    .throwOnError()
  // The times at which the sell price changed. If retail_incl and base_price both changed at
  // 10:00:00, the base_price row goes; a base_price row with a time of its own stays as a change
  // of cost.
  const repriced = new Set(data.filter(({ field }) => field === 'retail_incl').map((row) => row.changed_at))
  // The price without VAT follows the other, and beside it would read as a new cost.
  return data.filter(({ field, changed_at }) => field !== 'base_price' || !repriced.has(changed_at))
}

type PriceChange = Awaited<ReturnType<typeof readPriceChanges>>[number]

export default function PriceHistory({ product }: StockCardTabProps) {
  const { data, error, refetch } = useQuery({
    // Read again with the products: each change of one may be a row more.
    queryKey: ['products', 'price-history', product.id],
    queryFn: () => readPriceChanges(product.id),
  })
  // An error counts only while there is nothing to show. If a later reading fails, the list
  // already read stays.
  if (error && !data) return <LoadError what="The price history" error={error} onRetry={refetch} />
  if (!data) return <Skeleton className="h-40" aria-label="Loading price history…" />
  if (data.length === 0) return <EmptyState title="No price changes recorded yet for this product." />
  return (
    <div className="grid gap-3">
      <p className="text-muted-foreground">
        Showing the last {data.length} price change{data.length === 1 ? '' : 's'}. Branches without a price of
        their own follow the HQ master price.
      </p>
      <ul className="divide-y divide-hairline">
        {data.map((change) => (
          <Change key={change.id} change={change} />
        ))}
      </ul>
    </div>
  )
}

function Change({ change }: { change: PriceChange }) {
  const { field, old_value: before, new_value: now, changed_by_email: email, source } = change
  // A missing price counts as 0, here and in the text below: from null to 20 is a rise of 20 with
  // an arrow up. Equal prices get the dash.
  const difference = (now ?? 0) - (before ?? 0)
  const Arrow = difference > 0 ? ArrowUp : difference < 0 ? ArrowDown : Minus
  return (
    <li className="flex items-center gap-3 py-2">
      <Arrow aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      <div className="min-w-0 grow">
        <p className="font-medium">{FIELDS[field] ?? field}</p>
        <p className="wrap-anywhere text-muted-foreground text-xs">
          {email || 'System'} · {source || 'manual'}
        </p>
      </div>
      <div className="shrink-0 text-right">
        <p className="tabular-nums">
          {money(before ?? 0)} → {money(now ?? 0)}
        </p>
        <p className="text-muted-foreground text-xs">{dateTime(change.changed_at)}</p>
      </div>
    </li>
  )
}
