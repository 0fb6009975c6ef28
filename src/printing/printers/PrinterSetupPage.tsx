import { useQuery } from '@tanstack/react-query'
import { Plus, Printer } from 'lucide-react'
import { readRow } from '@/core/writes'
import { Button } from '@/ui/Button'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Skeleton } from '@/ui/page/Skeleton'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { PrinterCard } from './PrinterCard'
import { PrinterForm } from './PrinterForm'
import { PrinterTabs } from './PrinterTabs'
import { PRINTERS, printersOf } from './printerRecord'
import { RoutingHelp } from './RoutingHelp'
import { SetupGuides } from './SetupGuides'

const GRID = 'grid grid-cols-1 gap-3 md:grid-cols-2 xl:grid-cols-3'

export default function PrinterSetupPage({ branchId }: { branchId: string }) {
  const { data: printers, error, refetch } = useQuery(printersOf(branchId))
  const { open, openNew } = useOpenRecord()
  return (
    <>
      <PrinterTabs />
      <PageHeader
        title="Printer Setup"
        subtitle={
          <span className="max-sm:hidden">
            Configure receipt, kitchen, and report printers for this branch
          </span>
        }
        actions={
          <Button onClick={openNew}>
            <Plus /> Add Printer
          </Button>
        }
      />
      <RoutingHelp />
      {error && !printers && <LoadError what="The printers" error={error} onRetry={refetch} />}
      {!printers && !error && (
        <div role="status" className={GRID}>
          <span className="sr-only">Loading printers...</span>
          {['first', 'second', 'third'].map((place) => (
            <Skeleton key={place} className="h-52 rounded-lg" />
          ))}
        </div>
      )}
      {printers?.length === 0 && (
        <EmptyState
          icon={Printer}
          title="No Printers Configured"
          description="Add your first printer to start printing receipts and kitchen orders."
          className="rounded-lg border bg-card"
        />
      )}
      {printers && printers.length > 0 && (
        <ul aria-label="Printers" tabIndex={-1} className={`${GRID} outline-none`}>
          {printers.map((printer) => (
            <PrinterCard
              key={printer.id}
              printer={printer}
              printers={printers}
              onEdit={() => open(printer.id)}
            />
          ))}
        </ul>
      )}
      <SetupGuides />
      <RecordDialog
        name="printer"
        queryKey={[PRINTERS, branchId]}
        read={async (id) => {
          const printer = await readRow('branch_printers', id)
          // The form offers this branch's stations and terminals.
          return printer?.branch_id === branchId ? printer : null
        }}
      >
        {(printer) => <PrinterForm branchId={branchId} printer={printer} />}
      </RecordDialog>
    </>
  )
}
