import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useHqEditGuard } from '@/catalogue/governance/useHqEditGuard'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { deleteRow } from '@/core/writes'
import { Button } from '@/ui/Button'
import { confirm } from '@/ui/layers/confirm'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { ComboCard } from './ComboCard'
import { ComboForm, ComboGroupForm, ComboItemForm } from './ComboForms'
import { type Combo, type ComboGroup, combosQuery, missingStoresQuery } from './combos'
import { ListSkeleton } from './ListSkeleton'

export default function CombosPage() {
  const { tenantId } = usePortalContext().context
  return tenantId ? <CombosOf tenantId={tenantId} /> : null
}

const REFRESHED = ['combos']

function CombosOf({ tenantId }: { tenantId: string }) {
  const { canEdit, guard, banner } = useHqEditGuard('Combos')
  const { data: combos, error, refetch } = useQuery(combosQuery(tenantId))
  const { data: missingStores } = useQuery(missingStoresQuery(tenantId))
  const [form, openForm] = useState<ReactNode>(null)
  const comboDeletion = useSave((id: string) => deleteRow('combos', id), {
    success: 'Combo deleted',
    refresh: REFRESHED,
  })
  const groupDeletion = useSave((id: string) => deleteRow('combo_groups', id), {
    success: 'Group deleted',
    refresh: REFRESHED,
  })
  const itemDeletion = useSave((id: string) => deleteRow('combo_group_items', id), { refresh: REFRESHED })
  const isDeleting = [comboDeletion, groupDeletion, itemDeletion].some(({ isPending }) => isPending)

  async function remove({ id, name }: Combo) {
    const isAgreed = await confirm({
      title: `Delete "${name}"?`,
      consequence: 'Tills stop offering it at once, and its choice groups go with it.',
      action: 'Delete',
      destructive: true,
    })
    if (isAgreed) comboDeletion.mutate(id)
  }

  async function removeGroup({ id, name, items }: ComboGroup) {
    const isAgreed =
      items.length === 0 ||
      (await confirm({
        title: `Delete "${name}"?`,
        consequence: 'Tills stop asking for it at once, and its products are taken out of the combo.',
        action: 'Delete',
        destructive: true,
      }))
    if (isAgreed) groupDeletion.mutate(id)
  }

  const openNew = () =>
    guard('New combo', () => openForm(<ComboForm tenantId={tenantId} combo={null} guard={guard} />))
  return (
    <>
      <PageHeader
        title="Product Combos"
        subtitle={<span className="max-sm:hidden">Create grouped deals like Burger + Chips + Drink</span>}
        actions={
          <Button disabled={!canEdit} onClick={openNew}>
            <Plus /> New Combo
          </Button>
        }
      />
      {banner}
      {error && !combos && <LoadError what="The combos" error={error} onRetry={refetch} />}
      {!combos && !error && <ListSkeleton className="h-48" />}
      {combos?.length === 0 && (
        <EmptyState
          title="No combos yet."
          description="Create one to offer grouped deals."
          action={canEdit ? { label: 'New Combo', onClick: openNew } : undefined}
        />
      )}
      {combos?.map((combo) => (
        <ComboCard
          key={combo.id}
          combo={combo}
          missingStores={missingStores?.get(combo.id)}
          disabled={!canEdit || isDeleting}
          onEdit={() =>
            guard('Edit combo', () => openForm(<ComboForm tenantId={tenantId} combo={combo} guard={guard} />))
          }
          onDelete={() => guard('Delete combo', () => remove(combo))}
          onAddGroup={() =>
            guard('Add choice group', () => openForm(<ComboGroupForm combo={combo} guard={guard} />))
          }
          onDeleteGroup={(group) => guard('Delete choice group', () => removeGroup(group))}
          onAddItem={(group) =>
            guard('Add product to group', () => openForm(<ComboItemForm group={group} guard={guard} />))
          }
          onDeleteItem={({ id }) => guard('Remove combo item', () => itemDeletion.mutate(id))}
        />
      ))}
      <FormDialog open={form !== null} onClose={() => openForm(null)}>
        {form}
      </FormDialog>
    </>
  )
}
