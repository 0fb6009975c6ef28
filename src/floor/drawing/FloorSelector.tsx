/*
 * Shows a choice of floors beside an optional button for adding one. The chosen floor is owned by
 * the caller: its id comes in, and a new choice goes out through onSelect. With no floors, a short
 * text takes the place of the choice.
 */
import { Plus } from 'lucide-react'
import type { Row } from '@/core/writes'
import { Button } from '@/ui/Button'
import { Select } from '@/ui/fields/Select'

interface FloorSelectorProps {
  floors: readonly Pick<Row<'floor_plans'>, 'id' | 'name' | 'floor_level'>[]
  selectedFloorId: string | null
  onSelect: (floorId: string) => void
  onAdd?: () => void
  showAdd?: boolean
}

export function FloorSelector({ floors, selectedFloorId, onSelect, onAdd, showAdd }: FloorSelectorProps) {
  // toSorted makes a new array, so the caller's list keeps its order. A floor without a level
  // counts as 0: levels 1, null and -1 come out as -1, null, 1.
  const byLevel = floors.toSorted((one, other) => (one.floor_level ?? 0) - (other.floor_level ?? 0))
  return (
    <div className="flex min-w-0 items-center gap-2">
      {floors.length > 0 ? (
        <Select
          aria-label="Floor"
          placeholder="Select floor..."
          className="min-w-0 flex-1"
          value={selectedFloorId}
          onValueChange={onSelect}
          options={byLevel.map(({ id, name }) => ({ value: id, label: name }))}
        />
      ) : (
        <p className="text-muted-foreground italic">No floors yet</p>
      )}
      {showAdd && onAdd && (
        <Button variant="outline" onClick={onAdd}>
          <Plus aria-hidden />
          {floors.length > 0 ? 'Add Floor' : 'Create First Floor'}
        </Button>
      )}
    </div>
  )
}
