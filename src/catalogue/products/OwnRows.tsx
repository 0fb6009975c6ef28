import { type QueryKey, useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { Button } from '@/ui/Button'
import type { TableRow } from '@/ui/dataTable/columns'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormDialog } from '@/ui/record/FormDialog'
import type { StockCardTabProps } from './stockCardTabs'

interface OwnRowsProps<Row> extends StockCardTabProps {
  /** What the list holds: "Variants". */
  label: string
  /** Stands over the list. */
  heading?: string
  query: { queryKey: QueryKey; queryFn: () => Promise<Row[]> }
  columns: readonly DataColumn<Row>[]
  empty: string
  addLabel: string
  onDelete: (row: Row) => unknown
  /** Rows that are added and removed, and never changed. */
  fixed?: boolean
  /** A `RecordForm`; null for a new row. */
  children: (row: Row | null) => ReactNode
}

/** A tab of the stock card with rows that belong to the product, each in a dialog of its own. */
export function OwnRows<Row extends TableRow>(props: OwnRowsProps<Row>) {
  const { product, readOnly, label, heading, query, columns, empty, addLabel, onDelete, fixed, children } =
    props
  const { mayManage } = useMayManage('manage_products', product.customer_id)
  const { data, error, refetch } = useQuery(query)
  const [opened, setOpened] = useState<Row | 'new' | null>(null)
  const mayChange = mayManage && !readOnly
  return (
    <>
      {heading && <h3 className="mb-2 font-semibold">{heading}</h3>}
      <DataTable
        label={label}
        inAddress={false}
        columns={columns}
        rows={data}
        error={error}
        onRetry={refetch}
        onRowClick={mayChange && !fixed ? setOpened : undefined}
        rowMenu={
          mayChange
            ? (row) => [
                !fixed && { label: 'Edit', onSelect: () => setOpened(row) },
                { label: 'Delete', onSelect: () => onDelete(row), destructive: true },
              ]
            : undefined
        }
        actions={
          mayChange && (
            <Button size="sm" variant="outline" onClick={() => setOpened('new')}>
              <Plus /> {addLabel}
            </Button>
          )
        }
        empty={{ title: empty }}
      />
      <FormDialog open={opened !== null} onClose={() => setOpened(null)}>
        {opened && children(opened === 'new' ? null : opened)}
      </FormDialog>
    </>
  )
}
