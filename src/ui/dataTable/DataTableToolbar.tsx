import { Search } from 'lucide-react'
import type { ReactNode } from 'react'
import { Alert } from '@/ui/Alert'
import { Button } from '@/ui/Button'
import { Input } from '@/ui/Input'

const count = new Intl.NumberFormat('en-ZA')

type DataTableToolbarProps = {
  /** Undefined where no column is searched. */
  search: string | undefined
  onSearch: (search: string) => void
  placeholder?: string
  total: number | undefined
  found: number
  selected: number
  children?: ReactNode
}

export function DataTableToolbar(props: DataTableToolbarProps) {
  const { search, onSearch, placeholder = 'Search', total, found, selected, children } = props
  return (
    <div className="flex flex-wrap items-center gap-2">
      {search !== undefined && (
        <div className="relative w-full sm:w-72">
          <Search
            aria-hidden="true"
            className="pointer-events-none absolute top-1/2 left-3 size-4 -translate-y-1/2 text-muted-foreground"
          />
          <Input
            type="search"
            aria-label={placeholder}
            placeholder={placeholder}
            value={search}
            onChange={(event) => onSearch(event.target.value)}
            className="pl-9"
          />
        </div>
      )}
      {total !== undefined && (
        <p role="status" className="px-1 text-muted-foreground text-xs tabular-nums">
          {found < total && `${count.format(found)} of `}
          {count.format(total)} {total === 1 ? 'row' : 'rows'}
          {selected > 0 && `, ${count.format(selected)} selected`}
        </p>
      )}
      {children && <div className="ml-auto flex flex-wrap items-center gap-2">{children}</div>}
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
