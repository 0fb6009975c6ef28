import { EmptyState } from '@/ui/page/EmptyState'

/** For managers of a store that shares its book. */
export function KeptByOthers() {
  return (
    <EmptyState
      title="These books are kept by others"
      description="Your store shares its book with stores that you don't manage. Its invoices and credit notes have pages of their own."
    />
  )
}
