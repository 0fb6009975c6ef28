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
  children?: ReactNode
}

export function DataTableToolbar(props: DataTableToolbarProps) {
  const { search, onSearch, placeholder = 'Search', total, found, children } = props
  return (
    <div className="flex flex-wrap items-center gap-2">
      {search !== undefined && (
        <div className="relative min-w-0 grow basis-40 sm:max-w-64">
          <Search
            aria-hidden="true"
            className="pointer-events-none absolute top-1/2 left-2.5 size-4 -translate-y-1/2 text-muted-foreground"
          />
          <Input
            type="search"
            aria-label={placeholder}
            placeholder={placeholder}
            value={search}
            onChange={(event) => onSearch(event.target.value)}
            className="h-control-sm pl-8"
          />
        </div>
      )}
      {children}
      {total !== undefined && (
        <p role="status" className="ml-auto text-muted-foreground text-xs tabular-nums max-sm:sr-only">
          {count.format(found)} found
        </p>
      )}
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
