import { useQuery } from '@tanstack/react-query'
import { Trash2 } from 'lucide-react'
import { deleteRow } from '@/core/writes'
import { Button } from '@/ui/Button'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { useSave } from '@/ui/record/useSave'
import { type Floor, sectionsQuery, tablesLeft, tillsWithout } from './floorPlan'

interface DeleteFloorProps {
  branchId: string
  floor: Floor
  tableCount: number
  onDeleted: () => void
}

export function DeleteFloor({ branchId, floor, tableCount, onDeleted }: DeleteFloorProps) {
  const { data: sections = [] } = useQuery(sectionsQuery(floor.id))
  const deletion = useSave(() => deleteRow('floor_plans', floor.id), {
    success: 'Floor deleted',
    refresh: ['floor_plans', 'floor_sections', 'pos_tables'],
    onSaved: onDeleted,
  })
  async function remove() {
    try {
      const tills = await tillsWithout(
        branchId,
        sections.map(({ id }) => id),
      )
      const left = tablesLeft(tableCount, 'on no floor. Tills don’t show them until you put them on another.')
      const isAgreed = await confirm({
        title: 'Delete this floor and unassign its tables?',
        consequence: [left, ...tills].join(' ') || `${floor.name} has no tables.`,
        action: 'Delete',
        destructive: true,
      })
      if (isAgreed) deletion.mutate()
    } catch (error) {
      notify.error(error)
    }
  }
  return (
    <Button
      variant="outline"
      size="icon"
      aria-label={`Delete ${floor.name}`}
      disabled={deletion.isPending}
      onClick={remove}
    >
      <Trash2 />
    </Button>
  )
}
