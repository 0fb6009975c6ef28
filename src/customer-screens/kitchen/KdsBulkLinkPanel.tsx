/*
 * Lets a manager pick a station and a set of departments or categories, shows how many products
 * that would touch, and then links them. The picks are gathered in one choice object, which feeds
 * both the count and the save, so the number shown and the products linked come from the same
 * conditions. Changing the grouping empties the picks and loads the other list. After a successful
 * link the picks are emptied too, while station, grouping and the overwrite setting stay for the
 * next round.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { counted } from '@/shared/counted'
import { Button } from '@/ui/Button'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Field } from '@/ui/fields/Field'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'
import { Select } from '@/ui/fields/Select'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import {
  type Grouping,
  type LinkChoice,
  linkProducts,
  productsToLink,
  readGroups,
  readStations,
} from './stations'

const GROUPINGS = [
  { value: 'department', label: 'Department', many: 'departments' },
  { value: 'category', label: 'Category', many: 'categories' },
] as const

const products = (count: number) => counted(count, 'product')

/** Sends whole departments to a station at once. */
export function KdsBulkLinkPanel({ branchId, tenantId }: { branchId: string; tenantId: string }) {
  // Undefined until a station is chosen, which keeps the link button disabled.
  const [stationId, setStationId] = useState<string>()
  const [grouping, setGrouping] = useState<Grouping>('department')
  // Ids from whichever list `grouping` names, in the order they were ticked.
  const [groupIds, setGroupIds] = useState<readonly string[]>([])
  const [overwrites, setOverwrites] = useState(true)
  // The plural serves the legend, the empty text and the load error. The assertion holds as long
  // as GROUPINGS has an entry for both values of the grouping.
  const many = GROUPINGS.find(({ value }) => value === grouping)!.many

  // The stations manager uses this same key for the same read, so both share one cache entry and
  // show the same stations.
  const stations = useQuery({
    queryKey: ['kitchen_stations', 'managed', branchId],
    queryFn: () => readStations(branchId),
  })
  // The first part of the key changes with the grouping, so departments and categories are cached
  // apart and one list is not shown under the other's heading.
  const groups = useQuery({
    queryKey: [grouping === 'department' ? 'department_groups' : 'product_categories', 'kitchen', tenantId],
    queryFn: () => readGroups(grouping, tenantId),
  })
  // Made anew on each render, which is harmless in a query key: keys are compared by content, not
  // by identity.
  const choice: LinkChoice = { tenantId, grouping, groupIds, overwrites }
  // With the whole choice in the key, a changed tick or overwrite setting starts a new count.
  // Until it arrives `data` is undefined and the status line says "Counting…", rather than showing
  // the number of the previous choice. Without a picked group nothing is asked.
  const found = useQuery({
    queryKey: ['products', 'kitchen-links', choice],
    queryFn: async () => (await productsToLink(choice)).length,
    enabled: groupIds.length > 0,
  })
  // The station assertion relies on the button below, which stays disabled until there is a
  // station and at least one group. The save names 'products' for refreshing, the word with which
  // the key of the count begins.
  const linking = useSave(() => linkProducts(stationId!, choice), {
    success: (count) => ({
      title: 'Products linked',
      description: `${products(count)} now ${count === 1 ? 'routes' : 'route'} to this KDS station.`,
    }),
    failure: 'Error',
    refresh: ['products'],
    // Emptying the picks also disables the button again, so a second press can't repeat the link
    // by accident.
    onSaved: () => setGroupIds([]),
  })

  const all = groups.data ?? []
  // Comparing lengths is enough because the picks come from this list, without duplicates: 3
  // ticked of 3 turns the button into "Clear all", 2 of 3 leaves "Select all". An empty list must
  // not count as complete, hence the first test.
  const hasAll = all.length > 0 && groupIds.length === all.length
  const toggle = (id: string) =>
    setGroupIds(groupIds.includes(id) ? groupIds.filter((other) => other !== id) : [...groupIds, id])

  return (
    <Section
      title="Bulk Link Departments to KDS Station"
      note="Assign an entire department (or category) of products to a KDS station in one action — no need to edit each product. Other stores make them at their station of the same name."
    >
      <div className="grid max-w-3xl gap-4">
        <div className="flex flex-wrap items-end gap-4">
          <Field label="Target KDS Station" className="w-64">
            {(aria) => (
              <Select
                {...aria}
                value={stationId}
                onValueChange={setStationId}
                placeholder="Choose station…"
                options={(stations.data ?? []).map(({ id, name, is_active }) => ({
                  value: id,
                  label: is_active ? name : `${name} (inactive)`,
                }))}
              />
            )}
          </Field>
          <SegmentedToggle
            label="Group products by"
            options={GROUPINGS}
            value={grouping}
            onChange={(next) => {
              // Both are set in one handler, so React renders them together. Otherwise department
              // ids would for a moment be looked up as categories.
              setGrouping(next)
              setGroupIds([])
            }}
          />
        </div>
        <fieldset className="grid gap-2">
          <legend className="sr-only">Pick {many}</legend>
          <div className="flex items-center gap-3">
            <span aria-hidden className="font-medium">
              Pick {many}
            </span>
            <Button
              size="sm"
              variant="outline"
              disabled={all.length === 0}
              onClick={() => setGroupIds(hasAll ? [] : all.map(({ id }) => id))}
            >
              {hasAll ? 'Clear all' : 'Select all'}
            </Button>
          </div>
          {groups.error && !groups.data && (
            <LoadError what={`The ${many}`} error={groups.error} onRetry={groups.refetch} />
          )}
          {groups.data?.length === 0 && <p className="text-muted-foreground">No {many} found.</p>}
          <div className="grid max-h-56 grid-cols-[repeat(auto-fill,minmax(11rem,1fr))] gap-x-4 gap-y-1 overflow-y-auto">
            {all.map(({ id, name }) => (
              <Field key={id} label={name} inline>
                {(aria) => (
                  <Checkbox {...aria} checked={groupIds.includes(id)} onCheckedChange={() => toggle(id)} />
                )}
              </Field>
            ))}
          </div>
        </fieldset>
        <Field
          inline
          label="Overwrite existing station assignments (uncheck to only fill unassigned products)"
        >
          {(aria) => (
            <Checkbox {...aria} checked={overwrites} onCheckedChange={(on) => setOverwrites(on === true)} />
          )}
        </Field>
        <div className="flex items-center gap-4">
          <Button
            variant="outline"
            disabled={!stationId || groupIds.length === 0 || linking.isPending}
            onClick={() => linking.mutate()}
          >
            Link to station
          </Button>
          <p role="status" className="text-muted-foreground">
            {groupIds.length === 0 && 'No selection'}
            {groupIds.length > 0 &&
              (found.isError
                ? 'The products could not be counted'
                : found.data === undefined
                  ? 'Counting…'
                  : `Will link ${products(found.data)}`)}
          </p>
        </div>
      </div>
    </Section>
  )
}
