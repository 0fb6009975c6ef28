import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useHqEditGuard } from '@/catalogue/governance/useHqEditGuard'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { deleteRow } from '@/core/writes'
import { Button } from '@/ui/Button'
import { WIDE_CARD } from '@/ui/ground'
import { confirm } from '@/ui/layers/confirm'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { AssignModifierGroup } from './AssignModifierGroup'
import { ListSkeleton } from './ListSkeleton'
import { ModifierGroupForm } from './ModifierGroupForm'
import { ModifierGroupRow } from './ModifierGroupRow'
import { groupsQuery, type ModifierGroup } from './modifierGroups'
import { placeBehind, useOrder } from './order'

export default function ModifierGroupsPage() {
  const { tenantId } = usePortalContext().context
  return tenantId ? <ModifierGroupsOf tenantId={tenantId} /> : null
}

function ModifierGroupsOf({ tenantId }: { tenantId: string }) {
  const { canEdit, guard, banner } = useHqEditGuard('Modifiers')
  const query = groupsQuery(tenantId)
  const { data: groups, error, refetch } = useQuery(query)
  const move = useOrder<ModifierGroup>('modifier_groups', query.queryKey)
  const [expandedId, expand] = useState<string | null>(null)
  const [opened, setOpened] = useState<ModifierGroup | 'new' | null>(null)
  const deletion = useSave((id: string) => deleteRow('modifier_groups', id), {
    success: 'Modifier group deleted',
    refresh: ['modifier_groups', 'product_modifier_groups'],
    onSaved: () => expand(null),
  })

  async function remove({ id, name }: ModifierGroup) {
    const isAgreed = await confirm({
      title: `Delete modifier group "${name}"?`,
      consequence: 'This removes all its items and unlinks it from products.',
      action: 'Delete',
      destructive: true,
    })
    if (isAgreed) deletion.mutate(id)
  }

  const openNew = () => guard('New modifier group', () => setOpened('new'))
  return (
    <>
      <PageHeader
        title="Modifier Groups (Prep Messages)"
        subtitle="Order matters — POS shows modifier groups in the order below. Use the arrows to rearrange."
        actions={
          <Button disabled={!canEdit} onClick={openNew}>
            <Plus /> New Group
          </Button>
        }
      />
      {banner}
      {error && !groups && <LoadError what="The modifier groups" error={error} onRetry={refetch} />}
      {!groups && !error && <ListSkeleton />}
      {groups?.length === 0 && (
        <EmptyState
          title="No modifier groups."
          description="Create one to manage prep messages centrally."
          action={canEdit ? { label: 'New Group', onClick: openNew } : undefined}
        />
      )}
      {groups && groups.length > 0 && (
        <ul aria-label="Modifier groups" className={`divide-y divide-hairline ${WIDE_CARD} px-3`}>
          {groups.map((group, place) => (
            <ModifierGroupRow
              key={group.id}
              group={group}
              place={place}
              isLast={place === groups.length - 1}
              isExpanded={group.id === expandedId}
              onExpand={() => expand(group.id === expandedId ? null : group.id)}
              canEdit={canEdit}
              guard={guard}
              onMove={(direction) => move(group, direction)}
              onAssign={() => guard('Assign modifier to products', () => setOpened(group))}
              onDelete={() => guard('Delete modifier group', () => remove(group))}
              isDeleting={deletion.isPending}
            />
          ))}
        </ul>
      )}
      <FormDialog open={opened !== null} onClose={() => setOpened(null)}>
        {opened === 'new' ? (
          <ModifierGroupForm tenantId={tenantId} place={placeBehind(groups ?? [])} guard={guard} />
        ) : (
          opened && <AssignModifierGroup tenantId={tenantId} group={opened} />
        )}
      </FormDialog>
    </>
  )
}
