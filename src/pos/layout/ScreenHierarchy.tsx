/*
 * Shows the tree of departments, the products that belong to none, and a panel for the department
 * selected in the tree. The selection is kept here as an id and looked up again on each render, so
 * the panel works with the latest data. Swapping two departments is saved from here, while the
 * panel and the dialog for adding save by themselves. Without mayChange the tree gets no
 * callbacks, and the panel and add buttons are left out.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { EmptyState } from '@/ui/page/EmptyState'
import { Section } from '@/ui/page/Section'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { NEW_DEPARTMENT_COLOUR } from '../buttons/buttonIcons'
import { AddDepartment } from './AddDepartment'
import { DepartmentProperties } from './DepartmentProperties'
import { DepartmentTree } from './DepartmentTree'
import { DEPARTMENT_QUERIES, type Department, swapDepartments, unassignedQuery } from './posLayout'
import { SidePanel } from './SidePanel'

interface ScreenHierarchyProps {
  tenantId: string
  branchId: string
  departments: readonly Department[]
  /** Of the branch's products, by department. */
  counts: ReadonlyMap<string | null, number>
  mayChange: boolean
}

/** The way that a cashier goes to a product. */
export function ScreenHierarchy(props: ScreenHierarchyProps) {
  const { tenantId, branchId, departments, counts, mayChange } = props
  const [selected, select] = useState<string | null>(null)
  const [isAdding, setAdding] = useState(false)
  // The colour that the add form is given. The form passes one back through onAdded, and it is
  // kept here for the next time the dialog opens.
  const [colour, setColour] = useState<string>(NEW_DEPARTMENT_COLOUR)
  const client = useQueryClient()
  // Gets the whole list as well as the pair, as both are arguments of swapDepartments.
  const swap = useSave((pair: Parameters<typeof swapDepartments>[1]) => swapDepartments(departments, pair), {
    refresh: DEPARTMENT_QUERIES,
    onFailed() {
      // One of the two may have moved.
      void client.invalidateQueries({ queryKey: [DEPARTMENT_QUERIES[0]] })
      return false
    },
  })
  // Undefined for whoever may only look, and when the selected id is no longer in the list, for
  // instance after someone else removed that department. The panel then closes by itself.
  const department = mayChange ? departments.find(({ id }) => id === selected) : undefined
  // The tree is worth drawing only with a department that has no parent. Otherwise the invitation
  // to add one is shown.
  const hasTop = departments.some(({ parent_id }) => !parent_id)
  // The swap callback is withheld while a swap is being saved, so the arrows disappear and a
  // second swap cannot start from an order that is about to change. DepartmentProperties is keyed
  // by the department, so its drafts start afresh with each one selected.
  return (
    <div className="grid grid-cols-1 items-start gap-x-12 gap-y-6 xl:grid-cols-[minmax(0,1fr)_20rem]">
      <div className="grid grid-cols-1 gap-6">
        <Section
          title="POS Screen Navigation"
          note={
            <span className="max-sm:hidden">
              Build your POS menu hierarchy. Customers tap through screens: Major Departments →
              Sub-Departments → Products.
            </span>
          }
          action={
            mayChange && (
              <Button variant="outline" onClick={() => setAdding(true)}>
                <Plus /> Add Department
              </Button>
            )
          }
        >
          {hasTop ? (
            <DepartmentTree
              departments={departments}
              counts={counts}
              selected={selected}
              onSelect={mayChange ? select : undefined}
              onSwap={mayChange && !swap.isPending ? swap.mutate : undefined}
            />
          ) : (
            <EmptyState
              title="No departments yet"
              description="Add departments to create your POS screen hierarchy"
              action={mayChange ? { label: 'Add Department', onClick: () => setAdding(true) } : undefined}
            />
          )}
        </Section>
        <Unassigned branchId={branchId} number={counts.get(null) ?? 0} />
      </div>
      {mayChange && (
        <SidePanel
          title="Department Properties"
          hint="Click a department to edit its properties and assign products"
          isOpen={department !== undefined}
          onClose={() => select(null)}
        >
          {department && (
            <DepartmentProperties
              key={department.id}
              branchId={branchId}
              department={department}
              departments={departments}
              productCount={counts.get(department.id) ?? 0}
              onRemoved={() => select(null)}
            />
          )}
        </SidePanel>
      )}
      <FormDialog open={isAdding} onClose={() => setAdding(false)}>
        <AddDepartment tenantId={tenantId} departments={departments} colour={colour} onAdded={setColour} />
      </FormDialog>
    </div>
  )
}

/**
 * Names the products without a department, as far as the query lists them, and counts the rest.
 */
function Unassigned({ branchId, number }: { branchId: string; number: number }) {
  // Not asked when the count is 0. The list is empty until the answer comes, so the heading with
  // the number appears first.
  const { data: named = [] } = useQuery({ ...unassignedQuery(branchId), enabled: number > 0 })
  // Stands after the query because React needs the same hooks in the same order on every render.
  if (number === 0) return null
  // With 25 products and 10 names read, the line ends in "+15 more". Number and names come from
  // different queries and may briefly disagree, so the rest is shown only when it is above 0 and
  // there are names for it to follow.
  const more = number - named.length
  return (
    <Section title={`⚠ Unassigned Products (${count(number)})`}>
      <p className="text-muted-foreground">
        {named.map(({ name }) => name).join(', ')}
        {named.length > 0 && more > 0 && ` +${count(more)} more`}
      </p>
    </Section>
  )
}
