import { useQuery } from '@tanstack/react-query'
import { Pencil, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { useHqEditGuard } from '@/catalogue/governance/useHqEditGuard'
import { deleteRow } from '@/core/writes'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { RowMenu } from '@/ui/dataTable/RowMenu'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { Badge } from '@/ui/figures/Badge'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'
import { ModifierItemForm } from './ModifierItemForm'
import { itemsQuery, type ModifierGroup, type ModifierItem } from './modifierGroups'
import { OrderArrows } from './OrderArrows'
import { placeBehind, useOrder } from './order'

export interface ModifierItemsProps extends Pick<ReturnType<typeof useHqEditGuard>, 'canEdit' | 'guard'> {
  group: ModifierGroup
}

/** What can be picked in a group. */
export function ModifierItems({ group, canEdit, guard }: ModifierItemsProps) {
  const query = itemsQuery(group.id)
  const { data: items, error, refetch } = useQuery(query)
  const move = useOrder<ModifierItem>('modifier_items', query.queryKey)
  const [opened, setOpened] = useState<ModifierItem | 'new' | null>(null)
  const deletion = useSave((id: string) => deleteRow('modifier_items', id), {
    success: 'Item removed',
    refresh: ['modifier_items'],
  })
  if (error && !items) return <LoadError what="The items" error={error} onRetry={refetch} />
  if (!items) return <Skeleton className="h-24" aria-label="Loading…" />
  return (
    <>
      {items.length === 0 && <p className="py-2 text-muted-foreground">No items in this group.</p>}
      {items.length > 0 && (
        <Table aria-label={`Items of ${group.name}`}>
          <TableHeader>
            <TableRow>
              <TableHead className="w-px px-0">Order</TableHead>
              <TableHead>Name</TableHead>
              <TableHead numeric>Price Adj.</TableHead>
              <TableHead className="max-sm:hidden">Ask Qty</TableHead>
              <TableHead className="max-sm:hidden">Stock Link</TableHead>
              <TableHead className="w-px">
                <span className="sr-only">Actions</span>
              </TableHead>
            </TableRow>
          </TableHeader>
          <TableBody>
            {items.map((item, place) => (
              <TableRow key={item.id}>
                <TableCell className="px-0">
                  <OrderArrows
                    name={item.name}
                    place={place}
                    isLast={place === items.length - 1}
                    disabled={!canEdit}
                    onMove={(direction) => move(item, direction)}
                  />
                </TableCell>
                <TableCell className="wrap-anywhere">
                  {item.name}
                  <span className="block text-muted-foreground text-xs sm:hidden">{stockLink(item)}</span>
                </TableCell>
                <TableCell numeric>{item.price_adjustment ? money(item.price_adjustment) : '—'}</TableCell>
                <TableCell className="max-sm:hidden">
                  {item.ask_quantity ? (
                    <Badge variant="outline">
                      {item.quantity_min || 1}–{item.quantity_max || 10}
                    </Badge>
                  ) : (
                    'No'
                  )}
                </TableCell>
                <TableCell className="max-sm:hidden">{stockLink(item) ?? '—'}</TableCell>
                <TableCell className="px-0">
                  <ItemActions
                    name={item.name}
                    disabled={!canEdit || deletion.isPending}
                    onEdit={() => guard('Edit modifier item', () => setOpened(item))}
                    onDelete={() => guard('Delete modifier item', () => deletion.mutate(item.id))}
                  />
                </TableCell>
              </TableRow>
            ))}
          </TableBody>
        </Table>
      )}
      <Button
        variant="outline"
        size="sm"
        className="mt-3"
        disabled={!canEdit}
        onClick={() => guard('Add modifier item', () => setOpened('new'))}
      >
        <Plus /> Add Item
      </Button>
      <FormDialog open={opened !== null} onClose={() => setOpened(null)}>
        {opened && (
          <ModifierItemForm
            groupId={group.id}
            item={opened === 'new' ? null : opened}
            place={placeBehind(items)}
            guard={guard}
          />
        )}
      </FormDialog>
    </>
  )
}

function stockLink({ stock_item: product, stock_qty_per_unit: quantity }: ModifierItem) {
  return product?.is_active ? `${product.name} ×${quantity ?? 1}` : null
}

interface ItemActionsProps {
  name: string
  disabled: boolean
  onEdit: () => void
  onDelete: () => void
}

function ItemActions({ name, disabled, onEdit, onDelete }: ItemActionsProps) {
  const isPhone = useMediaQuery(PHONE)
  if (isPhone) {
    return (
      <RowMenu
        name={name}
        reachable
        actions={[
          { label: 'Edit', onSelect: onEdit, disabled },
          { label: 'Delete', onSelect: onDelete, destructive: true, disabled },
        ]}
      />
    )
  }
  const look = { variant: 'ghost', size: 'icon', disabled } as const
  return (
    <div className="flex">
      <Button {...look} className="text-muted-foreground" aria-label={`Edit: ${name}`} onClick={onEdit}>
        <Pencil />
      </Button>
      <Button
        {...look}
        className="text-muted-foreground hover:text-destructive"
        aria-label={`Delete: ${name}`}
        onClick={onDelete}
      >
        <Trash2 />
      </Button>
    </div>
  )
}
