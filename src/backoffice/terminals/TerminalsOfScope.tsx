import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { Monitor, Plus } from 'lucide-react'
import { useState } from 'react'
import { Link, useSearchParams } from 'react-router'
import { useAuth } from '@/core/session/AuthProvider'
import { failureText } from '@/shared/failures/failures'
import { managerLevel } from '@/terminal/staff/managerRights'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/EmptyState'
import { ErrorState } from '@/ui/ErrorState'
import { PageHeader } from '@/ui/PageHeader'
import { Skeleton } from '@/ui/Skeleton'
import { notify } from '@/ui/toast'
import { usePermission } from '../permissions/usePermissions'
import { tabPath } from '../tabs/officePage'
import { TerminalCard } from './TerminalCard'
import { TerminalDialog } from './TerminalDialog'
import { type IssuedCredentials, readTerminals, resetTerminalPassword, type TerminalsOf } from './terminals'

const GRID = 'grid grid-cols-1 gap-3 md:grid-cols-2 xl:grid-cols-3'

export function TerminalsOfScope({ tenantId, branchId: scopeBranchId }: TerminalsOf) {
  // A store's card links to its own terminals.
  const askedBranchId = useSearchParams()[0].get('branch') ?? undefined
  const branchId = scopeBranchId ?? askedBranchId
  const { mayManage, mayLaunch, isAsking } = useTerminalRights({ tenantId, branchId })
  const [isOpen, setIsOpen] = useState(false)
  const [issued, setIssued] = useState<IssuedCredentials | null>(null)
  const terminals = useQuery({
    queryKey: ['terminals', tenantId, branchId],
    queryFn: () => readTerminals({ tenantId, branchId }),
    enabled: Boolean(tenantId),
  })
  // Without the answer the cards would grow a button where a finger is on its way to another.
  const isLoading = terminals.isLoading || isAsking
  const queryClient = useQueryClient()
  const reset = useMutation({
    mutationFn: resetTerminalPassword,
    onSuccess(credentials) {
      setIssued(credentials)
      setIsOpen(true)
      notify.success('Terminal password reset — save the new credentials')
    },
    onError: (error) => notify.error(`Failed to reset password: ${failureText(error)}`),
  })

  return (
    <>
      <PageHeader
        title="Terminals Management"
        subtitle="Manage POS terminals with secure login credentials"
        actions={
          (mayManage || isAsking) && (
            <Button className={cn('max-sm:grow', isAsking && 'invisible')} onClick={() => setIsOpen(true)}>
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
        <ErrorState
          title="The terminals could not be loaded"
          safe="Nothing was changed."
          advice="Check the connection, then try again."
          onRetry={terminals.refetch}
          detail={terminals.error.message}
        />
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
        <ul className={GRID}>
          {terminals.data.map((terminal) => (
            <TerminalCard
              key={terminal.id}
              terminal={terminal}
              mayManage={mayManage}
              mayLaunch={mayLaunch}
              isResetting={reset.isPending}
              onReset={() => reset.mutate(terminal)}
            />
          ))}
        </ul>
      )}
      {tenantId && (
        <TerminalDialog
          tenantId={tenantId}
          branchId={branchId}
          open={isOpen}
          onOpenChange={setIsOpen}
          issued={issued}
          onIssued={(credentials) => {
            setIssued(credentials)
            void queryClient.invalidateQueries({ queryKey: ['terminals'] })
          }}
          onSaved={() => {
            setIssued(null)
            setIsOpen(false)
          }}
        />
      )}
    </>
  )
}

/** The backend asks again; here it spares people buttons that would refuse them. */
function useTerminalRights({ tenantId, branchId }: TerminalsOf) {
  const { userRole } = useAuth()
  const { hasPermission, isLoading } = usePermission('manage_terminals', tenantId, branchId)
  return {
    mayManage: hasPermission || userRole === 'franchisee_admin',
    // A launched till works by the rights of its person, and what a till does takes a manager.
    mayLaunch: userRole !== null && managerLevel({ roles: [userRole], manager_permissions: [] }) !== null,
    isAsking: isLoading,
  }
}
