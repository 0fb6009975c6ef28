import { useQuery } from '@tanstack/react-query'
import { ScanSearch, Search, SearchX } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { DataTable } from '@/ui/dataTable/DataTable'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { Input } from '@/ui/fields/Input'
import { State } from '@/ui/figures/State'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Refresh } from '@/ui/page/Refresh'
import { Section } from '@/ui/page/Section'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { SerialUnitSheet } from './SerialUnitSheet'
import { foundUnits, serialExceptions } from './serialUnits'
import { UnitStatus } from './UnitStatus'

/** A unit that was opened, and what people call it. */
interface Opened {
  id: string
  name: string | null
}

export default function SerialLookupPage() {
  const { tenantId = '' } = usePortalContext().context
  const [unit, setUnit] = useState<Opened | null>(null)
  const { data: exceptions, error, refetch, isFetching } = useQuery(serialExceptions(tenantId))
  return (
    <>
      <PageHeader
        title="Serial Lookup"
        subtitle="Trace any serial-numbered unit end-to-end — receipt, allocation, dispatch, handover."
      />
      <Tabs defaultValue="search">
        <TabsList>
          <TabsTrigger value="search">Search</TabsTrigger>
          <TabsTrigger value="timeline" disabled={!unit}>
            Timeline {unit?.name}
          </TabsTrigger>
          <TabsTrigger value="integrity">Integrity ({exceptions?.length ?? '…'})</TabsTrigger>
        </TabsList>
        <TabsContent value="search" forceMount className="data-[state=inactive]:hidden">
          <FindUnit tenantId={tenantId} onOpen={setUnit} />
        </TabsContent>
        <TabsContent value="timeline">
          {unit && <SerialUnitSheet key={unit.id} unitId={unit.id} />}
        </TabsContent>
        <TabsContent value="integrity">
          <DataTable
            label="Serial integrity exceptions"
            named
            actions={<Refresh isLoading={isFetching} onRefresh={refetch} />}
            inAddress={false}
            rows={exceptions?.map((row) => ({ ...row, id: `${row.unit_id} ${row.issue} ${row.detail}` }))}
            error={error}
            onRetry={refetch}
            columns={[
              {
                key: 'issue',
                header: 'Issue',
                width: 190,
                cell: ({ issue }) => <State needs="now">{issue}</State>,
              },
              { key: 'serial_number', header: 'Serial', searchable: true, width: 190, hideOnPhone: true },
              { key: 'product_name', header: 'Product', searchable: true, hideOnPhone: true },
              { key: 'detail', header: 'Detail', hideOnPhone: true },
              {
                key: 'open',
                header: '',
                width: 110,
                sortable: false,
                csv: false,
                cell: ({ unit_id, serial_number }) => (
                  <Button
                    size="sm"
                    variant="outline"
                    onClick={() => setUnit({ id: unit_id, name: serial_number })}
                  >
                    Timeline
                  </Button>
                ),
              },
            ]}
            empty={{
              title: 'No integrity issues detected.',
              description: 'Every serial is unique, filled, and traceable to a client on sale.',
            }}
          />
        </TabsContent>
      </Tabs>
    </>
  )
}

interface FindUnitProps {
  tenantId: string
  onOpen: (unit: Opened) => void
}

function FindUnit({ tenantId, onOpen }: FindUnitProps) {
  const [typed, setTyped] = useState('')
  const [wanted, setWanted] = useState('')
  const { data: units, error, isFetching, refetch } = useQuery(foundUnits(tenantId, wanted))
  function search() {
    if (typed.trim() === wanted) void refetch()
    else setWanted(typed.trim())
  }
  let found: ReactNode = (
    <EmptyState icon={ScanSearch} title="Enter a serial or unit number and press Enter." />
  )
  if (error && !units) found = <LoadError what="The units" error={error} onRetry={refetch} />
  else if (isFetching && !units) found = <p className="text-muted-foreground">Searching…</p>
  else if (units?.length === 0) {
    found = <EmptyState icon={SearchX} title={`No unit has “${wanted}” in its numbers.`} />
  } else if (units) {
    found = (
      <Table>
        <TableHeader>
          <TableRow>
            <TableHead>Serial</TableHead>
            <TableHead className="max-sm:hidden">Unit #</TableHead>
            <TableHead className="max-sm:hidden">Product</TableHead>
            <TableHead>Status</TableHead>
            <TableHead className="max-sm:hidden">Received</TableHead>
            <TableHead />
          </TableRow>
        </TableHeader>
        <TableBody>
          {units.map((unit) => (
            <TableRow key={unit.id}>
              <TableCell>{unit.serial_number ?? '—'}</TableCell>
              <TableCell className="max-sm:hidden">{unit.unit_number ?? '—'}</TableCell>
              <TableCell className="max-sm:hidden">{unit.product?.name ?? '—'}</TableCell>
              <TableCell>
                <UnitStatus status={unit.status} />
              </TableCell>
              <TableCell className="max-sm:hidden">{day(unit.received_at)}</TableCell>
              <TableCell numeric className="py-1">
                <Button
                  size="sm"
                  variant="outline"
                  onClick={() => onOpen({ id: unit.id, name: unit.serial_number ?? unit.unit_number })}
                >
                  Open
                </Button>
              </TableCell>
            </TableRow>
          ))}
        </TableBody>
      </Table>
    )
  }
  return (
    <Section title="Find a unit">
      <form
        className="mb-4 flex max-w-xl gap-2"
        onSubmit={(event) => {
          event.preventDefault()
          if (typed.trim()) search()
        }}
      >
        <Input
          type="search"
          aria-label="Find a unit"
          placeholder="Type a serial number or unit number…"
          autoComplete="off"
          value={typed}
          onValueChange={setTyped}
        />
        <Button type="submit" disabled={!typed.trim() || isFetching}>
          <Search />
          Search
        </Button>
      </form>
      {found}
    </Section>
  )
}
