import { useQuery } from '@tanstack/react-query'
import { Minus, Plus, Store, X } from 'lucide-react'
import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { failureText } from '@/shared/failures/failures'
import { newId } from '@/shared/ids'
import { dateTime, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { notify } from '@/ui/layers/toast'
import { Card } from '@/ui/page/Card'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { depositItemsQuery } from './deposits'
import { printEmptiesVoucher } from './emptiesSlip'
import {
  addReturned,
  issueEmptiesVoucher,
  type RecentReturn,
  type ReturnedItem,
  recentReturnsQuery,
  totalOf,
  worthOf,
} from './returns'

export default function EmptiesCounterPage() {
  const { tenantId, branchId } = usePortalContext().context
  if (!tenantId || !branchId) {
    return (
      <EmptyState
        icon={Store}
        title="Select a branch"
        description="Empties counter requires an active branch context."
      />
    )
  }
  return (
    <>
      <PageHeader title="Empties Counter" />
      <Counter tenantId={tenantId} branchId={branchId} />
      <RecentReturns branchId={branchId} />
    </>
  )
}

interface At {
  tenantId: string
  branchId: string
}

function Counter({ tenantId, branchId }: At) {
  const items = useQuery(depositItemsQuery(tenantId))
  const offered = items.data?.filter(({ is_active }) => is_active) ?? []
  const [chosen, setChosen] = useState('')
  const [qty, setQty] = useState<number | null>(1)
  const [returned, setReturned] = useState<readonly ReturnedItem[]>([])
  const [customerName, setCustomerName] = useState('')
  // The same for as long as nobody knows whether it was issued; another return is another voucher.
  const [id, setId] = useState(newId)

  function change(lines: readonly ReturnedItem[]) {
    setReturned(lines)
    setId(newId())
  }

  function add() {
    const item = offered.find((offer) => offer.id === chosen)
    const more = qty || 1
    if (!item || more < 1) return
    change(addReturned(returned, item, more))
    setQty(1)
  }

  const setLine = (line: ReturnedItem, count: number) =>
    change(returned.map((other) => (other === line ? { ...line, qty: Math.max(1, count) } : other)))

  const issue = useSave(
    () => issueEmptiesVoucher({ tenantId, branchId }, { id, items: returned, customerName }),
    {
      success: ({ voucher_code, amount }) => `Voucher ${voucher_code} issued for ${money(amount)}`,
      refresh: ['empties_returns'],
      onSaved(voucher) {
        change([])
        setCustomerName('')
        printEmptiesVoucher(branchId, voucher).catch((error) =>
          notify.error(
            `Voucher ${voucher.voucher_code} was issued, but not printed (${failureText(error)}). Write its code down for the customer.`,
          ),
        )
      },
    },
  )

  if (items.error && !items.data) {
    return <LoadError what="The deposit items" error={items.error} onRetry={items.refetch} />
  }
  return (
    <Card className="grid max-w-3xl gap-4 p-4">
      <form
        className="flex flex-wrap items-end gap-3"
        onSubmit={(event) => {
          event.preventDefault()
          add()
        }}
      >
        <Field label="Deposit Item" className="min-w-56 grow">
          {(aria) => (
            <SearchSelect
              {...aria}
              placeholder="Choose item…"
              options={offered.map((item) => ({
                value: item.id,
                label: `${item.name} — ${money(item.deposit_amount ?? 0)}`,
              }))}
              value={chosen}
              onValueChange={setChosen}
            />
          )}
        </Field>
        <Field label="Qty" className="w-24">
          {(aria) => <NumberField {...aria} value={qty} onValueChange={setQty} min={1} decimals={0} />}
        </Field>
        <Button type="submit" variant="outline" disabled={!chosen}>
          Add
        </Button>
      </form>

      {returned.length === 0 ? (
        <p className="text-muted-foreground">No items added yet.</p>
      ) : (
        <Table>
          <TableHeader>
            <TableRow>
              <TableHead>Item</TableHead>
              <TableHead className="w-36">Qty</TableHead>
              <TableHead numeric>Unit</TableHead>
              <TableHead numeric>Total</TableHead>
              <TableHead className="w-12" />
            </TableRow>
          </TableHeader>
          <TableBody>
            {returned.map((line) => (
              <TableRow key={line.depositItemId}>
                <TableCell>{line.name}</TableCell>
                <TableCell>
                  <span className="flex items-center gap-2 tabular-nums">
                    <Button
                      size="icon"
                      variant="outline"
                      aria-label={`One ${line.name} less`}
                      disabled={line.qty === 1}
                      onClick={() => setLine(line, line.qty - 1)}
                    >
                      <Minus />
                    </Button>
                    {line.qty}
                    <Button
                      size="icon"
                      variant="outline"
                      aria-label={`One ${line.name} more`}
                      onClick={() => setLine(line, line.qty + 1)}
                    >
                      <Plus />
                    </Button>
                  </span>
                </TableCell>
                <TableCell numeric>{money(line.unitAmount)}</TableCell>
                <TableCell numeric>{money(worthOf(line))}</TableCell>
                <TableCell>
                  <Button
                    size="icon"
                    variant="ghost"
                    aria-label={`Remove ${line.name}`}
                    onClick={() => change(returned.filter((other) => other !== line))}
                  >
                    <X />
                  </Button>
                </TableCell>
              </TableRow>
            ))}
          </TableBody>
        </Table>
      )}

      <Field label="Customer Name (optional)" className="max-w-80">
        {(aria) => (
          <Input
            {...aria}
            value={customerName}
            onValueChange={setCustomerName}
            placeholder="For traceability"
          />
        )}
      </Field>
      <div className="flex flex-wrap items-center gap-4">
        <p className="font-semibold text-lg tabular-nums">Total: {money(totalOf(returned))}</p>
        <Button disabled={!returned.length || issue.isPending} onClick={() => issue.mutate()}>
          {issue.isPending ? 'Issuing…' : 'Issue Voucher & Print'}
        </Button>
      </div>
    </Card>
  )
}

const COLUMNS: DataColumn<RecentReturn>[] = [
  {
    key: 'name',
    header: 'Returned',
    sortable: false,
    value: ({ qty, deposit_items: item }) => `${qty} × ${item?.name ?? 'deleted item'}`,
  },
  {
    key: 'total_amount',
    header: 'Total',
    numeric: true,
    width: 110,
    sortable: false,
    cell: ({ total_amount }) => money(total_amount ?? 0),
  },
  {
    key: 'voucher',
    header: 'Voucher',
    width: 200,
    hideOnPhone: true,
    sortable: false,
    value: ({ refund_vouchers: voucher }) => voucher?.voucher_code ?? '—',
  },
  {
    key: 'created_at',
    header: 'Date',
    width: 160,
    sortable: false,
    hideOnPhone: true,
    cell: ({ created_at }) => dateTime(created_at),
  },
]

function RecentReturns({ branchId }: { branchId: string }) {
  const { data, error, refetch } = useQuery(recentReturnsQuery(branchId))
  return (
    <Section title="Recent Returns" className="max-w-3xl">
      <DataTable
        label="Recent Returns"
        columns={COLUMNS}
        rows={data}
        error={error}
        onRetry={refetch}
        empty={{ title: 'No empties returned yet.' }}
      />
    </Section>
  )
}
