import { Plus, X } from 'lucide-react'
import { useState } from 'react'
import { deleteRow } from '@/core/writes'
import { Button } from '@/ui/Button'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { ColourDot } from './ColourDot'
import { SectionForm } from './floorForms'
import { type Floor, type FloorSection, tablesLeft, tillsWithout } from './floorPlan'
import type { LayoutState } from './useLayout'

interface FloorSectionsProps {
  branchId: string
  floor: Floor
  sections: readonly FloorSection[]
  layout: LayoutState
}

/** The coloured parts of a floor. Tills can be limited to some of them. */
export function FloorSections({ branchId, floor, sections, layout }: FloorSectionsProps) {
  const [isAdding, setAdding] = useState(false)
  const deletion = useSave(({ id }: FloorSection) => deleteRow('floor_sections', id), {
    success: 'Section deleted',
    refresh: ['floor_sections', 'pos_tables'],
    onSaved: (_, { id }) => layout.leaveSection(id),
  })
  async function remove(section: FloorSection) {
    try {
      const tills = await tillsWithout(branchId, [section.id])
      const tables = layout.tables?.filter(({ section_id }) => section_id === section.id).length ?? 0
      const isAgreed = await confirm({
        title: `Delete section "${section.name}"?`,
        consequence: [tablesLeft(tables, 'in no section.'), ...tills].join(' ') || 'No table stands in it.',
        action: 'Delete',
        destructive: true,
      })
      if (isAgreed) deletion.mutate(section)
    } catch (error) {
      notify.error(error)
    }
  }
  return (
    <div className="flex flex-wrap items-center gap-2">
      <span className="text-muted-foreground">Sections:</span>
      {sections.map((section) => (
        <span
          key={section.id}
          className="inline-flex h-control-sm items-center gap-2 rounded-md border pl-2.5"
          style={{ borderColor: section.color ?? undefined }}
        >
          <ColourDot colour={section.color} />
          {section.name}
          <button
            type="button"
            aria-label={`Delete section ${section.name}`}
            disabled={deletion.isPending}
            className="focus-ring touch-area h-full rounded-md px-2 text-muted-foreground hover:text-foreground"
            onClick={() => remove(section)}
          >
            <X aria-hidden className="size-3.5" />
          </button>
        </span>
      ))}
      <Button variant="outline" size="sm" onClick={() => setAdding(true)}>
        <Plus />
        Section
      </Button>
      <FormDialog open={isAdding} onClose={() => setAdding(false)}>
        <SectionForm branchId={branchId} floorId={floor.id} />
      </FormDialog>
    </div>
  )
}
