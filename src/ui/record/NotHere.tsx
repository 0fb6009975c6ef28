import { EmptyState } from '@/ui/page/EmptyState'

interface NotHereProps {
  /** What it is, for people: "product". */
  name: string
  action?: { label: string; onClick: () => void }
}

/** Stands where an address names a record that nobody finds, or that isn't for who asks. */
export const NotHere = ({ name, action }: NotHereProps) => (
  <EmptyState
    title={`This ${name} is not here`}
    description="It was deleted, or it belongs to a place that isn’t yours."
    action={action}
  />
)
