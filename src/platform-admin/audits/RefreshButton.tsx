import { useIsFetching, useQueryClient } from '@tanstack/react-query'
import { RefreshCw } from 'lucide-react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'

/** Reads again what a page shows of these tables. */
export function RefreshButton({ tables }: { tables: readonly string[] }) {
  const client = useQueryClient()
  const isReading = useIsFetching({ predicate: ({ queryKey }) => tables.includes(String(queryKey[0])) }) > 0
  return (
    <Button
      size="sm"
      variant="outline"
      aria-label="Refresh"
      title="Refresh"
      disabled={isReading}
      onClick={() => {
        for (const table of tables) void client.invalidateQueries({ queryKey: [table] })
      }}
    >
      <RefreshCw className={cn(isReading && 'animate-spin')} />
    </Button>
  )
}
