import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { count } from '@/shared/officeText'
import { CheckList } from '@/ui/fields/CheckList'
import type { SearchOption } from '@/ui/fields/Choices'
import { FormSwitch } from '@/ui/fields/Form'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import {
  type Assignable,
  assignableQuery,
  assignGroup,
  assignmentSchema,
  countReplaced,
  type ModifierGroup,
  NEW_ASSIGNMENT,
} from './modifierGroups'

interface AssignModifierGroupProps {
  tenantId: string
  group: ModifierGroup
}

/** Has tills ask a group's question about many products at once. */
export function AssignModifierGroup({ tenantId, group }: AssignModifierGroupProps) {
  const { data, error, refetch } = useQuery(assignableQuery(tenantId))
  const options = useMemo(() => data && KINDS.map(({ optionsOf }) => optionsOf(data)), [data])
  const [isAsking, setAsking] = useState(false)
  const form = useRecordForm({
    schema: assignmentSchema,
    record: NEW_ASSIGNMENT,
    save: ({ values }) => assignGroup(group.id, values),
    success: (linked) => `Linked to ${linked} new product(s)`,
    failure: 'Bulk assign failed',
    refresh: ['product_modifier_groups', 'products'],
  })
  const { control } = form
  const assignment = form.watch()
  const ticked = KINDS.reduce((sum, { key }) => sum + assignment[key].length, 0)

  async function submit() {
    if (isAsking) return
    setAsking(true)
    try {
      const replaced = assignment.replaces ? await countReplaced(group.id, assignment) : 0
      if (replaced === 0 || (await agreesToReplace(group, replaced))) await form.submit()
    } catch (error) {
      notify.error(error)
    } finally {
      setAsking(false)
    }
  }

  function toggle(kind: Kind, id: string) {
    const chosen = assignment[kind]
    const next = chosen.includes(id) ? chosen.filter((other) => other !== id) : [...chosen, id]
    form.setValue(kind, next, { shouldDirty: true })
  }

  return (
    <RecordForm
      form={{ ...form, submit, isSaving: form.isSaving || isAsking }}
      title={`Assign “${group.name}” to products`}
      subtitle="Pick the departments, categories, or specific products this modifier group should appear on at the POS."
      saveLabel={`Assign to selected (${ticked})`}
      savingLabel="Assigning…"
      incomplete={ticked === 0}
    >
      {error && !data && <LoadError what="The products" error={error} onRetry={refetch} />}
      {!data && !error && <Skeleton className="h-80" aria-label="Loading…" />}
      {options && (
        <TabbedSections
          tabs={KINDS.map(({ key, label, searchLabel, nothingFound }, place) => {
            const chosen = new Set(assignment[key])
            return {
              value: key,
              label,
              badge: chosen.size || undefined,
              content: (
                <CheckList
                  options={options[place]!}
                  isTicked={(id) => chosen.has(id)}
                  onToggle={({ value }) => toggle(key, value)}
                  searchLabel={searchLabel}
                  nothingFound={nothingFound}
                />
              ),
            }
          })}
        />
      )}
      <FormSwitch
        control={control}
        name="replaces"
        label="Replace existing assignments (unlinks this modifier from any products not selected here)"
      />
    </RecordForm>
  )
}

const agreesToReplace = (group: ModifierGroup, replaced: number) =>
  confirm({
    title: `Unlink "${group.name}" from ${count(replaced)} other ${replaced === 1 ? 'product' : 'products'}?`,
    consequence: 'Tills stop asking about it there. Only what you have ticked keeps it.',
    action: 'Replace',
    destructive: true,
  })

type Kind = 'departments' | 'categories' | 'products'

interface KindOfChoice {
  key: Kind
  label: string
  searchLabel: string
  nothingFound: string
  optionsOf: (assignable: Assignable) => SearchOption[]
}

const KINDS: readonly KindOfChoice[] = [
  {
    key: 'departments',
    label: 'Departments',
    searchLabel: 'Search departments…',
    nothingFound: 'No departments found.',
    optionsOf: ({ departments }) => {
      const names = new Map(departments.map(({ id, name }) => [id, name]))
      return departments.map(({ id, name, parent_id: parentId }) => ({
        value: id,
        label: name,
        note: names.get(parentId ?? ''),
      }))
    },
  },
  {
    key: 'categories',
    label: 'Categories',
    searchLabel: 'Search categories…',
    nothingFound: 'No categories found.',
    optionsOf: ({ categories }) => categories.map(({ id, name }) => ({ value: id, label: name })),
  },
  {
    key: 'products',
    label: 'Products',
    searchLabel: 'Search products by name or SKU…',
    nothingFound: 'No products match your search.',
    optionsOf: ({ products }) =>
      products.map(({ id, name, sku, category }) => ({
        value: id,
        label: name,
        detail: sku,
        note: category ?? undefined,
      })),
  },
]
