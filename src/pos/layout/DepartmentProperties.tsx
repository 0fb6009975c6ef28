/*
 * Edits one department in place, with no save button: each field sends its own change to the same
 * save, which then refreshes the department queries. Name and sort order go through drafts,
 * because they are typed, while icon, colour, switch and parent are sent as soon as they are
 * chosen. Duplicating and removing have saves of their own, with their own messages and pending
 * states. The tile at the top is drawn from the saved department, so it shows a change once the
 * department has been read again.
 */
import { useQueryClient } from '@tanstack/react-query'
import type { Update } from '@/core/writes'
import { newId } from '@/shared/ids'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Switch } from '@/ui/fields/Switch'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { useSave } from '@/ui/record/useSave'
import { NEW_DEPARTMENT_COLOUR } from '../buttons/buttonIcons'
import { departmentColour } from '../catalogue/categoryTiles'
import { DepartmentTile } from '../grid/DepartmentTiles'
import { departmentIcon } from '../grid/departmentTree'
import { ColourChoice } from './ColourChoice'
import { parentChoices, removalQuestion } from './departmentList'
import { IconChoice } from './IconChoice'
import { ProductsToAssign } from './ProductsToAssign'
import {
  addDepartment,
  changeDepartment,
  DEPARTMENT_QUERIES,
  type Department,
  storesQuery,
} from './posLayout'
import { useDraft } from './useDraft'

interface DepartmentPropertiesProps {
  branchId: string
  department: Department
  departments: readonly Department[]
  /** In the department itself. */
  productCount: number
  /**
   * Called after the removal is saved, so that the caller can let go of the department.
   */
  onRemoved: () => void
}

/** Each change is saved at once, and holds in all stores. */
export function DepartmentProperties(props: DepartmentPropertiesProps) {
  const { branchId, department, departments, productCount, onRemoved } = props
  const { id, tenant_id: tenantId, button_color: colour, button_icon: icon, parent_id: parentId } = department
  const client = useQueryClient()
  const saving = useSave(changeDepartment, { refresh: DEPARTMENT_QUERIES })
  // Returns what the attempt gives, which the two drafts pass on to useDraft. The other fields
  // drop it with void.
  const change = (changes: Update<'department_groups'>) => saving.attempt({ department, changes })
  // Spaces at the ends are cut, and a name of nothing but spaces is not sent: " Drinks " is saved
  // as "Drinks", "   " saves nothing.
  const name = useDraft(department.name, async (text) => text.trim() && change({ name: text.trim() }))
  // The field can be emptied, which gives null and is saved as 0.
  const order = useDraft<number | null>(department.sort_order, (next) => change({ sort_order: next ?? 0 }))
  const duplication = useSave((copy: Department) => addDepartment(tenantId, departments, copy), {
    success: 'Department added',
    refresh: DEPARTMENT_QUERIES,
  })
  // Uses the same write as the fields above but is kept apart from them, so that only a removal
  // calls onRemoved and only a removal in progress disables its button.
  const removal = useSave(changeDepartment, {
    success: 'Department removed',
    refresh: DEPARTMENT_QUERIES,
    onSaved: onRemoved,
  })

  // The stores are fetched first because the question is worded with them. If that fails, the
  // error is shown and nothing is asked or removed. The removal itself is not awaited, so this
  // catch covers only the steps before it.
  async function remove() {
    try {
      const stores = await client.fetchQuery(storesQuery(tenantId))
      const isAgreed = await confirm(removalQuestion(department, departments, stores))
      // The department is switched off and its record is kept.
      if (isAgreed) removal.mutate({ department, changes: { is_active: false } })
    } catch (error) {
      notify.error(error)
    }
  }

  // Everything that is not replaced here is carried over, parent and sort order included, so the
  // copy of a sub-department lands under the same parent. "Drinks" gives "Drinks (Copy)". A
  // department without a colour gets the one for new departments.
  const duplicate = () =>
    duplication.mutate({
      ...department,
      id: newId(),
      name: `${department.name} (Copy)`,
      button_color: colour || NEW_DEPARTMENT_COLOUR,
    })

  // The sample tile is inert, so it can be neither pressed nor focused. Top Level is an empty
  // string in the parent list and null in the record, and is turned from one to the other in both
  // directions. The list comes from parentChoices, which is given this department's id.
  return (
    <div className="grid grid-cols-1 gap-4">
      <p className="text-muted-foreground text-xs">
        Departments belong to all stores. What you change here changes in each.
      </p>
      <div inert data-density="till" className="grid h-32 w-44 text-lg">
        <DepartmentTile
          department={department}
          icon={departmentIcon(department, departments)}
          colour={departmentColour(department)}
        />
      </div>
      <Field label="Name">{(aria) => <Input {...aria} {...name} autoComplete="off" />}</Field>
      <IconChoice label="Icon" value={icon} onChoose={(button_icon) => void change({ button_icon })} />
      <ColourChoice
        label="Button Color"
        pickerLabel="Custom color"
        value={colour}
        onChoose={(button_color) => void change({ button_color })}
      />
      <Field label="Sort Order">
        {(aria) => <NumberField {...aria} {...order} decimals={0} min={0} className="w-24" />}
      </Field>
      <Field label="Show on POS" inline>
        {(aria) => (
          <Switch
            {...aria}
            checked={department.show_on_pos}
            onCheckedChange={(show_on_pos) => void change({ show_on_pos })}
          />
        )}
      </Field>
      <Field label="Parent Department">
        {(aria) => (
          <SearchSelect
            {...aria}
            options={[{ value: '', label: 'Top Level' }, ...parentChoices(departments, id)]}
            value={parentId ?? ''}
            onValueChange={(parent) => void change({ parent_id: parent || null })}
          />
        )}
      </Field>
      <ProductsToAssign branchId={branchId} departmentId={id} assigned={productCount} />
      <div className="flex gap-2">
        <Button variant="outline" instantTouch={false} disabled={duplication.isPending} onClick={duplicate}>
          Duplicate
        </Button>
        <Button
          variant="ghost"
          instantTouch={false}
          className="text-destructive"
          disabled={removal.isPending}
          onClick={() => void remove()}
        >
          Remove
        </Button>
      </div>
    </div>
  )
}
