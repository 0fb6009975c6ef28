import { useQuery } from '@tanstack/react-query'
import { Monitor, Plus } from 'lucide-react'
import { useState } from 'react'
import { Link, useSearchParams } from 'react-router'
import { tabPath } from '@/frame/tabs/officePage'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import { agreesToReset } from './agreesToReset'
import { TerminalCard } from './TerminalCard'
import { TerminalDialog } from './TerminalDialog'
import { type IssuedCredentials, readTerminals, resetTerminalPassword, type TerminalsOf } from './terminals'
import { STORE } from './terminalsPath'
import { useTerminalRights } from './useTerminalRights'

const GRID = 'grid grid-cols-1 gap-3 md:grid-cols-2 xl:grid-cols-3'

export function TerminalsOfScope({ tenantId, branchId: scopeBranchId }: TerminalsOf) {
  const askedBranchId = useSearchParams()[0].get(STORE) ?? undefined
  const branchId = scopeBranchId ?? askedBranchId
  const { mayManageAt, mayLaunch, isAsking } = useTerminalRights(tenantId)
  const [isOpen, setIsOpen] = useState(false)
  const [issued, setIssued] = useState<IssuedCredentials | null>(null)
  const terminals = useQuery({
    queryKey: ['terminals', tenantId, branchId],
    queryFn: () => readTerminals({ tenantId, branchId }),
    enabled: Boolean(tenantId),
  })
  // Without the answer the cards would grow a button where a finger is on its way to another.
  const isLoading = terminals.isLoading || isAsking
  const reset = useSave(resetTerminalPassword, {
    success: 'Terminal password reset — save the new credentials',
    failure: 'Failed to reset password',
    onSaved(credentials) {
      setIssued(credentials)
      setIsOpen(true)
    },
  })

  return (
    <>
      <PageHeader
        title="Terminals Management"
        subtitle={<span className="max-sm:hidden">Manage POS terminals with secure login credentials</span>}
        actions={
          (mayManageAt(branchId) || isAsking) && (
            <Button className={cn(isAsking && 'invisible')} onClick={() => setIsOpen(true)}>
              <Plus /> Add Terminal
            </Button>
          )
        }
      />
      {!scopeBranchId && askedBranchId && (
        <p className="text-muted-foreground">
          Only the terminals of one store are shown.{' '}
          <Link to={tabPath('terminals')} className="text-primary hover:underline">
            Show all
          </Link>
        </p>
      )}
      {terminals.isError && !terminals.data && (
        <LoadError what="The terminals" error={terminals.error} onRetry={terminals.refetch} />
      )}
      {isLoading && (
        <div className={GRID}>
          {['first', 'second', 'third'].map((place) => (
            <Skeleton key={place} className="h-44 rounded-lg" />
          ))}
        </div>
      )}
      {!isLoading && terminals.data?.length === 0 && (
        <EmptyState
          icon={Monitor}
          title="No terminals found. Add your first terminal to get started."
          className="rounded-lg border bg-card"
        />
      )}
      {!isLoading && terminals.data && (
        <ul aria-label="Terminals" tabIndex={-1} className={cn(GRID, 'outline-none')}>
          {terminals.data.map((terminal) => (
            <TerminalCard
              key={terminal.id}
              terminal={terminal}
              mayManage={mayManageAt(terminal.branch_id)}
              mayLaunch={mayLaunch}
              isResetting={reset.isPending}
              onReset={async () => {
                if (await agreesToReset(terminal)) reset.mutate(terminal)
              }}
            />
          ))}
        </ul>
      )}
      {tenantId && (
        <TerminalDialog
          tenantId={tenantId}
          branchId={branchId}
          mayManageAt={mayManageAt}
          open={isOpen}
          onOpenChange={setIsOpen}
          issued={issued}
          onIssued={setIssued}
          onSaved={() => {
            setIssued(null)
            setIsOpen(false)
          }}
        />
      )}
    </>
  )
}
