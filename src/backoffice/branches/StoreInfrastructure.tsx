/*
 * Shows the stores of a company, or a single store, each with a list of terminals that can be
 * unfolded. The query is repeated on a timer so that the header's totals and the lines follow the
 * terminals' activity. Each store line keeps its own unfolded state and also opens that store's
 * overview in the office. The terminal lines inside share the 'terminals' part of the query key,
 * which they name for refreshing after a password reset.
 */
import { useQuery } from '@tanstack/react-query'
import { ChevronDown, Store as StoreIcon } from 'lucide-react'
import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useOpenAt } from '@/frame/place/usePlaceInAddress'
import { tabPath } from '@/frame/tabs/officePage'
import { counted } from '@/shared/counted'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import { State } from '@/ui/figures/State'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { StoreTerminalLine } from './StoreTerminalLine'
import { isTerminalOnline, readStores, type Store } from './storeTerminals'

/**
 * Whether a terminal counts as online is worked out from its last activity, so the list has to be
 * read again even when nobody changes anything.
 */
const REFRESH_MS = 60_000

/** The tills of a company's stores, or of one of them: which are at work, and how to sign in there. */
export function StoreInfrastructure({ tenantId, branchId }: { tenantId: string; branchId?: string }) {
  // Demo mode changes only the badge and the wording of the empty list here; the query is the
  // same.
  const { isDemoMode } = usePortalContext()
  // Without a branchId the key holds undefined in that place, which keeps the company-wide list
  // apart from that of a single store.
  const { data, error, refetch } = useQuery({
    queryKey: ['terminals', tenantId, branchId, 'infrastructure'],
    queryFn: () => readStores(tenantId, branchId),
    refetchInterval: REFRESH_MS,
  })
  // An error replaces the list only while there is no data. If a later refresh fails, the stores
  // already loaded stay on screen.
  return (
    <Section
      title="Store Infrastructure"
      action={
        <span className="flex items-center gap-2 text-muted-foreground text-xs tabular-nums">
          {isDemoMode && <Badge variant="warning">Demo</Badge>}
          {data && summaryOf(data)}
        </span>
      }
    >
      {!data &&
        (error ? (
          <LoadError what="The stores" error={error} onRetry={refetch} />
        ) : (
          <Skeleton className="h-24" />
        ))}
      {data?.length === 0 && (
        <p className="text-muted-foreground">
          {isDemoMode ? 'No demo stores configured yet.' : 'No stores configured yet.'}
        </p>
      )}
      {data && data.length > 0 && (
        <ul className="divide-y divide-hairline border-y">
          {data.map((store) => (
            <StoreLine key={store.id} store={store} />
          ))}
        </ul>
      )}
    </Section>
  )
}

/**
 * Active and online are counted separately, so a terminal that is switched off but was recently in
 * use still adds to the online figure. With four terminals, three active and two online, the text
 * ends in "3/4 terminals · 2 online"; with none online that last part is dropped.
 */
function summaryOf(stores: readonly Store[]): string {
  const terminals = stores.flatMap((store) => store.terminals)
  const active = terminals.filter(({ is_active }) => is_active).length
  const online = terminals.filter(({ last_activity }) => isTerminalOnline(last_activity)).length
  const parts = [counted(stores.length, 'store'), `${active}/${terminals.length} terminals`]
  if (online > 0) parts.push(`${online} online`)
  return parts.join(' · ')
}

/**
 * Unfolding one store leaves the others as they are. Terminal lines are mounted only while
 * unfolded, so folding the store discards their local state.
 */
function StoreLine({ store }: { store: Store }) {
  const { id, name, code, is_active, is_demo, terminals } = store
  const [isOpen, setIsOpen] = useState(false)
  const { tenantName } = usePortalContext().context
  const openAt = useOpenAt()
  // Unfolding and opening are two buttons side by side, because a button may not contain another.
  // The place to open takes the company's id from the store, but its name from the portal context.
  return (
    <li>
      <div className="flex min-h-10 items-center gap-1">
        <Button
          variant="ghost"
          size="icon"
          aria-expanded={isOpen}
          aria-label={`Terminals of ${name}`}
          onClick={() => setIsOpen(!isOpen)}
        >
          <ChevronDown className={cn('transition-transform duration-100', !isOpen && '-rotate-90')} />
        </Button>
        <button
          type="button"
          className="focus-ring flex min-h-10 min-w-0 flex-1 items-center gap-2 rounded-sm text-left hover:text-primary"
          onClick={() =>
            openAt(tabPath('overview'), {
              type: 'branch',
              tenantId: store.customer_id,
              tenantName,
              branchId: id,
              branchName: name,
            })
          }
        >
          <StoreIcon aria-hidden className="size-4 shrink-0 text-muted-foreground max-sm:hidden" />
          <span className="truncate font-medium">{name}</span>
          <span className="text-muted-foreground max-sm:hidden">{code}</span>
          {is_demo && <Badge variant="warning">Demo</Badge>}
          {!is_active && <State>Inactive</State>}
          <span className="ml-auto shrink-0 text-muted-foreground tabular-nums">
            {counted(terminals.length, 'terminal')}
          </span>
        </button>
      </div>
      {isOpen && (
        <ul className="mb-3 ml-10 grid gap-1 max-sm:ml-3">
          {terminals.length === 0 && <li className="text-muted-foreground">No terminals</li>}
          {terminals.map((terminal) => (
            <StoreTerminalLine key={terminal.id} terminal={terminal} store={store} />
          ))}
        </ul>
      )}
    </li>
  )
}
