import type { ReactNode } from 'react'
import { Alert } from '@/ui/page/Alert'
import { PageHeader } from '@/ui/page/PageHeader'
import { RefreshButton } from '../audits/RefreshButton'

interface FleetPageProps {
  title: string
  about?: string
  /** Undefined until it is known. */
  isWatched?: boolean
  children: ReactNode
}

export function FleetPage({ title, about, isWatched, children }: FleetPageProps) {
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <PageHeader title={title} subtitle={about} actions={<RefreshButton tables={['fleet_terminals']} />} />
      {isWatched === false && (
        <Alert variant="warning" title="Silent terminals are not being noticed">
          The timed job that looks for them has not run in the last 15 minutes.
        </Alert>
      )}
      {children}
    </div>
  )
}
