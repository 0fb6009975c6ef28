import { useQuery } from '@tanstack/react-query'
import { Building2, type LucideIcon, Package, Search, Store, Users } from 'lucide-react'
import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { resolvePortalKind } from '@/frame/navigation/navigation'
import { useCanOpen } from '@/frame/navigation/useNavigation'
import { useOpenAt } from '@/frame/place/usePlaceInAddress'
import { type FoundRecord, tabPath } from '@/frame/tabs/officePage'
import { findPageOf } from '@/frame/tabs/officeTabs'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { CommandGroup, CommandItem, CommandPalette } from '@/ui/layers/CommandPalette'
import { useSettled } from '@/ui/useSettled'
import { type ResultKind, type SearchResult, searchEverything } from './globalSearch'

const TYPING_MS = 300
const SHORTEST = 2

const GROUPS: { kind: ResultKind; heading: string; icon: LucideIcon }[] = [
  { kind: 'customer', heading: 'Customers', icon: Building2 },
  { kind: 'branch', heading: 'Branches', icon: Store },
  { kind: 'product', heading: 'Products', icon: Package },
  { kind: 'user', heading: 'Users', icon: Users },
]

/** Where there is no room for words. */
const FOLDED =
  'max-xl:size-control max-xl:justify-center max-xl:border-transparent max-xl:px-0 max-xl:[&>span]:hidden xl:w-48'
/** There the header names the company, the store and the page, and a laptop has room for these or for the field. */
const FOLDED_IN_STORE =
  'max-[90rem]:size-control max-[90rem]:justify-center max-[90rem]:border-transparent max-[90rem]:px-0 max-[90rem]:[&>span]:hidden'

/** Finds companies, branches, products and people by name, and goes there. */
export function SearchBox() {
  const [isOpen, setIsOpen] = useState(false)
  const [text, setText] = useState('')
  const { context } = usePortalContext()
  const openAt = useOpenAt()
  const pageOf = usePageOfRecord()
  const { data, isSearching } = useSearch(text)

  function choose({ type, id, title, tenantId, tenantName }: SearchResult) {
    setIsOpen(false)
    setText('')
    if (type === 'customer') {
      openAt(tabPath('overview'), { type: 'customer', tenantId: id, tenantName: title })
    } else if (type === 'branch') {
      openAt(tabPath('pos'), { type: 'branch', tenantId, tenantName, branchId: id, branchName: title })
    } else openAt(`${pageOf(type)}&id=${id}`, context)
  }

  return (
    <>
      <Button
        variant="outline"
        size="sm"
        aria-label="Search"
        className={cn(
          'justify-start px-2.5 font-normal text-muted-foreground min-[90rem]:w-72',
          context.type === 'branch' ? FOLDED_IN_STORE : FOLDED,
        )}
        onClick={() => setIsOpen(true)}
      >
        <Search />
        <span>Search...</span>
      </Button>
      <CommandPalette
        open={isOpen}
        onOpenChange={setIsOpen}
        title="Search"
        placeholder="Search customers, branches, products, users..."
        empty={emptyText(isSearching, data?.isPartial)}
        search={text}
        onSearch={setText}
      >
        {GROUPS.map(({ kind, heading, icon }) => {
          const found = data?.results.filter(({ type }) => type === kind) ?? []
          if (found.length === 0) return null
          return (
            <CommandGroup key={kind} heading={heading}>
              {found.map((result) => (
                <CommandItem
                  key={result.id}
                  icon={icon}
                  match={`${kind} ${result.id}`}
                  onSelect={() => choose(result)}
                >
                  {result.title}
                  <span className="block truncate text-muted-foreground text-xs">{result.subtitle}</span>
                </CommandItem>
              ))}
            </CommandGroup>
          )
        })}
      </CommandPalette>
    </>
  )
}

function emptyText(isSearching: boolean, isPartial = false): string {
  if (isSearching) return 'Searching...'
  return isPartial ? 'The search failed. Check your connection and try again.' : 'No results found.'
}

/** Gives the path of the page that opens such a record; nothing where the user's back office has none. */
function usePageOfRecord(): (kind: FoundRecord) => string | undefined {
  const portal = resolvePortalKind(usePortalContext().context.type, useAuth().userRole)
  const canOpen = useCanOpen()
  return (kind) => {
    const page = findPageOf(portal, kind)
    return page && canOpen(tabPath(page.key)) ? tabPath(page.key) : undefined
  }
}

function useSearch(text: string) {
  const { context } = usePortalContext()
  const pageOf = usePageOfRecord()
  const kinds = GROUPS.map(({ kind }) => kind).filter(
    (kind) => kind === 'customer' || kind === 'branch' || pageOf(kind),
  )
  const wanted = useSettled(text.trim(), TYPING_MS)
  const scopeKey = `${context.type} ${context.tenantId} ${context.branchId}`
  const enabled = wanted.length >= SHORTEST
  const { data, isFetching } = useQuery({
    queryKey: ['global-search', scopeKey, wanted, kinds],
    queryFn: () => searchEverything(wanted, context, kinds),
    enabled,
    staleTime: 0,
    // What was found stays while the next letters are searched, but never in another company.
    placeholderData: (before, query) => (query?.queryKey[1] === scopeKey ? before : undefined),
  })
  const isTyping = wanted !== text.trim() && text.trim().length >= SHORTEST
  return { data: enabled ? data : undefined, isSearching: isFetching || isTyping }
}
