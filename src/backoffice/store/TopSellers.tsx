import { figure, money } from '@/shared/officeText'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import type { BranchFigures } from './branchFigures'

export function TopSellers({ figures }: { figures: BranchFigures | undefined }) {
  const sellers = figures?.top_sellers
  return (
    <Section title="Top Sellers Today">
      {!sellers && <Skeleton className="h-24" />}
      {sellers?.length === 0 && <p className="border-t pt-3 text-muted-foreground">No sales yet.</p>}
      {sellers && sellers.length > 0 && (
        <ol className="divide-y divide-hairline border-t tabular-nums">
          {sellers.map(({ name, quantity, total }, place) => (
            <li key={name} className="flex min-h-row items-center gap-3">
              <span className="w-4 text-muted-foreground">{place + 1}</span>
              <span className="min-w-0 grow truncate font-medium">{name}</span>
              <span className="whitespace-nowrap text-muted-foreground">{figure(quantity)} sold</span>
              <span className="w-20 text-right sm:w-24">{money(total)}</span>
            </li>
          ))}
        </ol>
      )}
    </Section>
  )
}
