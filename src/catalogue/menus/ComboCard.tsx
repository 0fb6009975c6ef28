import { Pencil, Plus, Trash2, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { money } from '@/shared/officeText'
import { pickRange } from '@/shared/pickRange'
import { Button } from '@/ui/Button'
import { Badge } from '@/ui/figures/Badge'
import { State } from '@/ui/figures/State'
import { Card } from '@/ui/page/Card'
import { type Combo, type ComboGroup, type ComboItem, whyUnsellable } from './combos'
import { adjustmentText } from './fields'

interface ComboCardProps {
  combo: Combo
  /** Those whose tills don't offer it. */
  missingStores?: readonly string[]
  disabled: boolean
  onEdit: () => void
  onDelete: () => void
  onAddGroup: () => void
  onDeleteGroup: (group: ComboGroup) => void
  onAddItem: (group: ComboGroup) => void
  onDeleteItem: (item: ComboItem) => void
}

export function ComboCard(props: ComboCardProps) {
  const { combo, missingStores, disabled, onEdit, onDelete, onAddGroup } = props
  const { name, price, is_active: isActive, description, groups } = combo
  const problem = whyUnsellable(combo)
  return (
    <Card className="px-4 py-3">
      <div className="flex items-center gap-x-3">
        <div className="flex min-w-0 grow flex-wrap items-center gap-x-3 gap-y-1">
          <h2 className="wrap-anywhere font-semibold">{name}</h2>
          <State>{isActive ? 'Active' : 'Inactive'}</State>
        </div>
        <span className="font-semibold tabular-nums">{money(price ?? 0)}</span>
        <div className="flex">
          <IconButton label={`Edit: ${name}`} disabled={disabled} onClick={onEdit}>
            <Pencil />
          </IconButton>
          <IconButton label={`Delete: ${name}`} disabled={disabled} onClick={onDelete}>
            <Trash2 />
          </IconButton>
        </div>
      </div>
      {description && <p className="wrap-anywhere text-muted-foreground">{description}</p>}
      {problem && <p className="mt-1 text-warning">{problem}</p>}
      {isActive && !problem && missingStores && <MissingStores stores={missingStores} />}
      <div className="mt-3 grid gap-x-8 gap-y-3 md:grid-cols-2 xl:grid-cols-3">
        {groups.map((group) => (
          <Group key={group.id} group={group} {...props} />
        ))}
      </div>
      <Button variant="outline" size="sm" className="mt-3" disabled={disabled} onClick={onAddGroup}>
        <Plus /> Add Choice Group
      </Button>
    </Card>
  )
}

const NAMED_AT_ONCE = 5

/** A store offers what it has the products for, and sells some without the others. */
function MissingStores({ stores }: { stores: readonly string[] }) {
  const names = `${stores.join(', ')}, for want of its products`
  if (stores.length <= NAMED_AT_ONCE) {
    return <p className="text-muted-foreground text-xs">Not offered at {names}</p>
  }
  return (
    <details className="text-muted-foreground text-xs">
      <summary className="focus-ring w-fit cursor-pointer rounded-sm">
        Not offered at {stores.length} stores
      </summary>
      {names}
    </details>
  )
}

function Group(props: ComboCardProps & { group: ComboGroup }) {
  const { group, disabled, onDeleteGroup, onAddItem, onDeleteItem } = props
  const { name, items } = group
  return (
    <section aria-label={name ?? undefined} className="min-w-0 border-t pt-1">
      <div className="flex items-center gap-x-3">
        <h3 className="wrap-anywhere min-w-0 font-medium">{name}</h3>
        <span className="mr-auto shrink-0 text-muted-foreground text-xs tabular-nums">
          {pickRange(group)}
        </span>
        <IconButton label={`Delete: ${name}`} disabled={disabled} onClick={() => onDeleteGroup(group)}>
          <Trash2 />
        </IconButton>
      </div>
      {items.length === 0 && <p className="py-1 text-muted-foreground">No products assigned yet</p>}
      <ul className="divide-y divide-hairline">
        {items.map((item) => (
          <li key={item.id} className="flex items-center gap-2">
            <span className="wrap-anywhere min-w-0 grow">{item.product?.name ?? 'Unknown'}</span>
            {Boolean(item.price_adjustment) && (
              <Badge variant="outline" className="tabular-nums">
                {adjustmentText(item.price_adjustment!)}
              </Badge>
            )}
            <IconButton
              label={`Remove: ${item.product?.name ?? 'Unknown'}`}
              disabled={disabled}
              onClick={() => onDeleteItem(item)}
            >
              <X />
            </IconButton>
          </li>
        ))}
      </ul>
      <Button
        variant="ghost"
        size="sm"
        className="-ml-3 text-muted-foreground"
        instantTouch={false}
        aria-label={`Add Product: ${name}`}
        disabled={disabled}
        onClick={() => onAddItem(group)}
      >
        <Plus /> Add Product
      </Button>
    </section>
  )
}

interface IconButtonProps {
  label: string
  disabled: boolean
  onClick: () => void
  children: ReactNode
}

const IconButton = ({ label, ...props }: IconButtonProps) => (
  <Button
    variant="ghost"
    size="icon"
    instantTouch={false}
    className="text-muted-foreground"
    aria-label={label}
    {...props}
  />
)
