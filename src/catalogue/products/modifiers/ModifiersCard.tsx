import { useQuery } from '@tanstack/react-query'
import { useTabOpener } from '@/frame/navigation/useNavigation'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Field } from '@/ui/fields/Field'
import { Badge } from '@/ui/figures/Badge'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import type { StockCardTabProps } from '../stockCardTabs'
import {
  attachedGroupsQuery,
  attachGroup,
  detachGroup,
  modifierGroupsQuery,
  type OfferedGroup,
} from './productModifiers'

/** What the till asks about a product, such as its milk. Each tick is kept at once. */
export default function ModifiersCard({ product, readOnly }: StockCardTabProps) {
  const { mayManage } = useMayManage('manage_products', product.customer_id)
  const groups = useQuery(modifierGroupsQuery(product.customer_id))
  const attached = useQuery(attachedGroupsQuery(product.id))
  const openModifiers = useTabOpener()('modifiers')
  const failed = [groups, attached].find(({ data, error }) => error && !data)
  if (failed) return <LoadError what="The modifiers" error={failed.error} onRetry={failed.refetch} />
  if (!groups.data || !attached.data) return <Skeleton className="h-40" aria-label="Loading…" />
  if (groups.data.length === 0) {
    return (
      <EmptyState
        title="No modifier groups exist yet"
        description="Create one on the page Modifiers first."
        action={openModifiers && { label: 'Open Modifiers', onClick: openModifiers }}
      />
    )
  }
  const ids = new Set(attached.data)
  return (
    <div className="grid gap-3">
      <p className="text-muted-foreground">
        Select which modifier groups will appear when this product is added at the POS.
      </p>
      <ul className="max-h-[400px] divide-y divide-hairline overflow-y-auto px-0.5">
        {groups.data.map((group) => (
          <li key={group.id} className="py-2">
            <GroupTick
              productId={product.id}
              group={group}
              isAttached={ids.has(group.id)}
              disabled={readOnly || !mayManage}
            />
          </li>
        ))}
      </ul>
    </div>
  )
}

interface GroupTickProps {
  productId: string
  group: OfferedGroup
  isAttached: boolean
  disabled: boolean
}

function GroupTick({ productId, group, isAttached, disabled }: GroupTickProps) {
  const ticking = useSave((wanted: boolean) => (wanted ? attachGroup : detachGroup)(productId, group.id), {
    success: (_, wanted) => (wanted ? 'Modifier attached' : 'Modifier removed'),
    refresh: ['product_modifier_groups', 'products'],
  })
  return (
    <Field
      inline
      label={
        <span className="flex flex-wrap items-center gap-2">
          {group.name}
          {group.is_required && <Badge variant="outline">Required</Badge>}
          {!group.is_active && <Badge variant="secondary">Inactive</Badge>}
        </span>
      }
      hint={`Choose ${group.min_select ?? 0}–${group.max_select ?? 1}`}
    >
      {(aria) => (
        <Checkbox
          {...aria}
          disabled={disabled}
          checked={ticking.isPending ? ticking.variables : isAttached}
          // Not disabled meanwhile, or the keyboard would lose its place in the list.
          onCheckedChange={(ticked) => ticking.isPending || ticking.mutate(ticked === true)}
        />
      )}
    </Field>
  )
}
