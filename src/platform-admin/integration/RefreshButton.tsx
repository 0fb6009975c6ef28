import { useQueryClient } from '@tanstack/react-query'
import { RefreshCw } from 'lucide-react'
import { Button } from '@/ui/Button'

/** The other side writes here too. */
export function RefreshButton({ table }: { table: 'integration_events' | 'integration_failures' }) {
  const client = useQueryClient()
  return (
    <Button size="sm" variant="outline" onClick={() => client.invalidateQueries({ queryKey: [table] })}>
      <RefreshCw /> Refresh
    </Button>
  )
}
