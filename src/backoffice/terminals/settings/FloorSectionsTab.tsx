import { useQuery } from '@tanstack/react-query'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Field } from '@/ui/fields/Field'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import { readBranchSections, readShownSections, showSection } from './terminalSettingsRecord'

interface FloorSectionsTabProps {
  terminalId: string
  branchId: string
  readOnly: boolean
}

/** Each tick is saved at once. */
export function FloorSectionsTab({ terminalId, branchId, readOnly }: FloorSectionsTabProps) {
  const sections = useQuery({
    queryKey: ['floor_sections', 'of-branch', branchId],
    queryFn: () => readBranchSections(branchId),
  })
  const shown = useQuery({
    queryKey: ['terminal_sections', terminalId],
    queryFn: () => readShownSections(terminalId),
  })
  const change = useSave(
    ({ id, isShown }: { id: string; isShown: boolean }) => showSection(terminalId, id, isShown),
    { success: 'Section assignment updated', refresh: ['terminal_sections'] },
  )
  const failed = [sections, shown].find(({ isError, data }) => isError && !data)
  if (failed) return <LoadError what="The floor sections" error={failed.error} onRetry={failed.refetch} />
  if (!sections.data || !shown.data) return <Skeleton className="my-5 h-24 max-w-[40rem]" />
  if (sections.data.length === 0) {
    return (
      <EmptyState
        title="No floor sections configured for this branch yet."
        description="Create sections on the page Table Layout first."
      />
    )
  }
  return (
    <Section
      className="py-5"
      title="Assigned Floor Sections"
      note="Select which floor sections this terminal can see. If none are selected, all sections are visible."
    >
      <div className="grid gap-3">
        {sections.data.map(({ id, name, color, floor_plans: floor }) => (
          <Field
            key={id}
            inline
            label={
              <span className="flex items-center gap-2">
                <span
                  aria-hidden
                  className="size-2.5 rounded-full border"
                  style={{ backgroundColor: color ?? undefined }}
                />
                {name} <span className="text-muted-foreground">({floor.name})</span>
              </span>
            }
          >
            {(aria) => (
              <Checkbox
                {...aria}
                checked={shown.data.includes(id)}
                disabled={readOnly || change.isPending}
                onCheckedChange={(ticked) => change.mutate({ id, isShown: ticked === true })}
              />
            )}
          </Field>
        ))}
      </div>
    </Section>
  )
}
