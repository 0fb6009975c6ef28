import { EmptyState } from '@/ui/page/EmptyState'

/** Stands where the figures would: none at all would read as if nothing had been sold. */
export const BackwardPeriod = () => (
  <EmptyState title="This period ends before it begins" description="Choose other days." />
)
