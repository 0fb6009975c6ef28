/*
 * Lists the products that match a search, each with a checkbox that puts it into this department
 * or takes it out. The typed text goes into the query, and each tick is saved on its own and then
 * refreshes the tiles and the products. The boxes follow the data that was read, with no list of
 * ticks kept here.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { money } from '@/shared/officeText'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { useSave } from '@/ui/record/useSave'
import { assignProduct, MOST_FOUND, productsToAssignQuery, TILE_QUERIES } from './posLayout'

interface ProductsToAssignProps {
  branchId: string
  departmentId: string
  /** How many stand in the department. */
  assigned: number
}

export function ProductsToAssign({ branchId, departmentId, assigned }: ProductsToAssignProps) {
  const [search, setSearch] = useState('')
  // The text is trimmed so that a space at the end does not start another search. The previous
  // list stays while the next one loads, or it would vanish with each letter typed.
  const { data: products } = useQuery({
    ...productsToAssignQuery(branchId, departmentId, search.trim()),
    placeholderData: keepPreviousData,
  })
  const assigning = useSave(assignProduct, {
    success: 'Product assigned',
    refresh: [...TILE_QUERIES, 'products'],
  })
  // Before the first answer products is undefined, so neither note below the list appears. A list
  // exactly as long as MOST_FOUND is taken to be cut off.
  return (
    <fieldset className="grid min-w-0 grid-cols-1 gap-2">
      <legend className="mb-2 font-semibold">Assign Products ({assigned} assigned)</legend>
      <Input
        type="search"
        aria-label="Search products..."
        placeholder="Search products..."
        value={search}
        onValueChange={setSearch}
      />
      <ul className="max-h-72 overflow-y-auto overscroll-contain">
        {products?.map(({ id, name, price, department_group_id }) => {
          // Decides both the tick and what a press sends. Unticking sends null, which leaves the
          // product without a department. Ticking one that stands in another department moves it
          // here, as a product names only one.
          const isHere = department_group_id === departmentId
          return (
            <li key={id} className="flex min-h-row items-center gap-3">
              <Field label={name} inline className="min-w-0 grow">
                {(aria) => (
                  <Checkbox
                    {...aria}
                    checked={isHere}
                    onCheckedChange={() =>
                      assigning.mutate({ id, departmentId: isHere ? null : departmentId })
                    }
                  />
                )}
              </Field>
              <span className="shrink-0 pr-1 text-muted-foreground tabular-nums">{money(price)}</span>
            </li>
          )
        })}
      </ul>
      {products?.length === 0 && <p className="text-muted-foreground">No products found.</p>}
      {products?.length === MOST_FOUND && (
        <p className="text-muted-foreground text-xs">These are the first {MOST_FOUND}. Search for others.</p>
      )}
    </fieldset>
  )
}
