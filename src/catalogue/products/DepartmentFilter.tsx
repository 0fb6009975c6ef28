import { Button } from '@/ui/Button'
import type { DepartmentChoice } from './departmentTree'

interface DepartmentFilterProps {
  departments: readonly DepartmentChoice[]
  /** Empty for all. */
  chosen: string
  onChoose: (id: string) => void
}

/** Stands in a list's toolbar, on lines of its own: the major departments, and the minors of the one that is chosen. */
export function DepartmentFilter({ departments, chosen, onChoose }: DepartmentFilterProps) {
  if (departments.length === 0) return null
  const department = departments.find(({ id }) => id === chosen)
  const majors = departments.filter(({ parent_id: parentId }) => !parentId)
  const major = majors.find(({ id }) => id === (department?.parent_id ?? department?.id))
  const minors = departments.filter(({ parent_id: parentId }) => major && parentId === major.id)
  const row = (label: string, choices: readonly { id: string; name: string }[], pressed: string) => (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would be a form's
    <div role="group" aria-label={label} className="flex gap-1 sm:flex-wrap max-sm:overflow-x-auto">
      {choices.map(({ id, name }) => (
        <Button
          key={id}
          size="sm"
          variant={id === pressed ? 'secondary' : 'ghost'}
          aria-pressed={id === pressed}
          className="shrink-0"
          onClick={() => onChoose(id)}
        >
          {name}
        </Button>
      ))}
    </div>
  )
  return (
    <div className="order-last grid min-w-0 basis-full gap-1">
      {row('Departments', [{ id: '', name: 'All' }, ...majors], major?.id ?? '')}
      {major &&
        minors.length > 0 &&
        row(`Departments of ${major.name}`, [{ id: major.id, name: `All ${major.name}` }, ...minors], chosen)}
    </div>
  )
}
