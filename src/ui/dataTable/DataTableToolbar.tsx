import { Search } from 'lucide-react'
import type { ReactNode } from 'react'
import { count as counted } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { FilterChips, FilterSheet, type FiltersProps } from '@/ui/dataTable/FilterChips'
import { Input } from '@/ui/fields/Input'
import { Alert } from '@/ui/page/Alert'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'

type SearchFieldProps = {
  text: string
  onType: (text: string) => void
  onLeave?: () => void
  placeholder?: string
}

export function SearchField({ text, onType, onLeave, placeholder = 'Search' }: SearchFieldProps) {
  return (
    <div
      data-printed={text ? `Search: ${text}` : undefined}
      className="relative min-w-0 grow basis-40 sm:max-w-64"
    >
      <Search
        aria-hidden="true"
        className="pointer-events-none absolute top-1/2 left-2.5 size-4 -translate-y-1/2 text-muted-foreground"
      />
      <Input
        type="search"
        aria-label={placeholder}
        placeholder={placeholder}
        value={text}
        onValueChange={onType}
        onBlur={onLeave}
        className="h-control-sm pl-8"
      />
    </div>
  )
}

type DataTableToolbarProps<Row> = FiltersProps<Row> & {
  /** The name of the list, where it is shown, or the heading of its page. */
  name?: ReactNode
  /** How many rows there are, in words of the page's own. */
  countText?: (count: string) => string
  /** One line on what is in it. */
  note?: ReactNode
  isSearched: boolean
  placeholder?: string
  /** Undefined while it isn't known. */
  count: number | undefined
  /** The page's own controls, beside the filters. */
  children?: ReactNode
  tools?: ReactNode
  /** What is done with the list, the main one last: it stands where the heading of a page has it. */
  actions?: ReactNode
}

/** What narrows the list, and how many rows are left. */
export function DataTableToolbar<Row>(props: DataTableToolbarProps<Row>) {
  const { name, note, isSearched, placeholder, count, children, tools, actions, ...others } = props
  const { countText = (found) => `${found} found`, ...filtering } = others
  const { view, filters } = filtering
  const phone = useMediaQuery(PHONE)
  const found = count === undefined ? undefined : counted(count)
  return (
    <div className="flex flex-wrap items-center gap-2 print:hidden">
      {(name || note) && (
        <div
          className={cn(
            'mr-2 max-sm:basis-full',
            // A sentence has the line to itself, unless nothing would stand below it but the buttons.
            note && (isSearched || filters.length > 0 || children ? 'basis-full' : 'flex-1'),
          )}
        >
          {typeof name === 'string' ? <h2 className="font-semibold">{name}</h2> : name}
          {note && <p className="text-pretty text-muted-foreground text-xs">{note}</p>}
        </div>
      )}
      {isSearched && (
        <SearchField text={view.typed} onType={view.type} onLeave={view.settle} placeholder={placeholder} />
      )}
      {filters.length > 0 &&
        (phone ? <FilterSheet {...filtering} found={found} /> : <FilterChips {...filtering} />)}
      {/* Buttons may need a line of their own there, and the dots would stand alone on it. */}
      {phone && tools && <div className="ml-auto flex">{tools}</div>}
      {children}
      {/* Together, so that the main button stays at the right where they need a line of their own. */}
      <div className="ml-auto flex flex-wrap items-center justify-end gap-2 max-sm:contents">
        <p role="status" className="text-muted-foreground text-xs tabular-nums max-sm:sr-only">
          {found && countText(found)}
        </p>
        {!phone && tools}
        {actions}
      </div>
    </div>
  )
}

/** A refresh that failed takes nothing away, but says that the rows are old. */
export function StaleNotice({ onRetry }: { onRetry?: () => unknown }) {
  return (
    <Alert
      variant="warning"
      title="This list could not be refreshed"
      actions={
        onRetry && (
          <Button size="sm" variant="outline" onClick={() => onRetry()}>
            Try again
          </Button>
        )
      }
    >
      It shows what was loaded before.
    </Alert>
  )
}
