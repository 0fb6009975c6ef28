import { z } from '@/shared/zod'
import { CheckList } from '@/ui/fields/CheckList'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { PRODUCT_QUERIES } from '../products/products'
import { type Department, type DepartmentProduct, saveDepartmentAssignments } from './departments'

// Only the ticks that differ from what is stored: the rest of the list follows what others do to it.
const schema = z.object({ changed: z.array(z.object({ id: z.string(), isHere: z.boolean() })) })
const UNCHANGED = { changed: [] }

interface AssignProductsProps {
  department: Department
  products: readonly DepartmentProduct[]
}

export function AssignProducts({ department, products }: AssignProductsProps) {
  const isHere = (product: DepartmentProduct) => product.department_group_id === department.id
  const form = useRecordForm({
    schema,
    record: UNCHANGED,
    save({ values }) {
      const wanted = new Map(values.changed.map((tick) => [tick.id, tick.isHere]))
      return saveDepartmentAssignments(department.id, {
        added: idsOf(products.filter((product) => wanted.get(product.id) === true && !isHere(product))),
        removed: idsOf(products.filter((product) => wanted.get(product.id) === false && isHere(product))),
      })
    },
    success: (moved) => `Updated ${moved} product(s)`,
    failure: 'Failed to assign',
    refresh: ['department_groups', ...PRODUCT_QUERIES],
  })
  const ticks = new Map(form.watch('changed').map((tick) => [tick.id, tick.isHere]))
  const isTicked = (product: DepartmentProduct) => ticks.get(product.id) ?? isHere(product)
  const ticked = new Set(idsOf(products.filter(isTicked)))

  function toggle(product: DepartmentProduct) {
    const next = new Map(ticks).set(product.id, !isTicked(product))
    if (next.get(product.id) === isHere(product)) next.delete(product.id)
    const changed = Array.from(next, ([id, isHere]) => ({ id, isHere }))
    form.setValue('changed', changed, { shouldDirty: true })
  }

  return (
    <RecordForm
      form={form}
      title={`Assign products to "${department.name}"`}
      subtitle="Tick products to include them in this department. Unchecked products will be removed."
      saveLabel="Save Assignments"
    >
      <CheckList
        options={products.map((product) => {
          const isElsewhere = product.department_group_id !== null && !isHere(product)
          return {
            value: product.id,
            label: product.name,
            note: isElsewhere && !isTicked(product) ? 'in another dept' : undefined,
            product,
          }
        })}
        isTicked={(id) => ticked.has(id)}
        onToggle={({ product }) => toggle(product)}
        searchLabel="Search products..."
        nothingFound="No products found."
      />
      <p role="status" className="text-muted-foreground tabular-nums">
        {ticked.size} selected
      </p>
    </RecordForm>
  )
}

const idsOf = (rows: readonly { id: string }[]) => rows.map(({ id }) => id)
