/*
 * Lists the incoming rows that match an existing record and lets the user choose what becomes of
 * each. Nothing is stored here: a choice goes out through onDecide, and the changed rows come back
 * as props and rebuild the list. The toggle above the table decides for all rows at once, the one
 * in each line for that row.
 */
import { TriangleAlert } from 'lucide-react'
import { type ReactNode, useMemo } from 'react'
import { count } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'
import { Badge } from '@/ui/figures/Badge'
import { Section } from '@/ui/page/Section'
import type { CheckedRow, ImportDecision } from './importBatches'

const DECISIONS: readonly { value: ImportDecision; label: string }[] = [
  { value: 'skip', label: 'skip' },
  { value: 'overwrite', label: 'overwrite' },
  { value: 'create_new', label: 'create new' },
]

/**
 * The lookup relies on DECISIONS naming every ImportDecision; one left out would throw here. For
 * 'create_new' it gives 'create new'.
 */
const labelOf = (decision: ImportDecision) => DECISIONS.find(({ value }) => value === decision)!.label

/**
 * The slice drops the first entry and keeps the next four, so the order of keys decides what is
 * seen: id, name, sku, price, unit, cost shows name to unit.
 */
const SHOWN_FIELDS = 4

/** All but the id, which tells nobody anything. */
const fieldsOf = (record: object) =>
  Object.entries(record)
    .slice(1, 1 + SHOWN_FIELDS)
    .map(([key, value]) => `${key}:${value}`)
    .join(' · ')

interface ImportCollisionsProps {
  rows: readonly CheckedRow[]
  defaultDecision: ImportDecision
  /** Without row numbers it is for all of them, and for those of the next file. */
  onDecide: (decision: ImportDecision, rowNumber?: number) => void
  /** The way on stands above the rows, of which there may be thousands. */
  children: ReactNode
}

/** The records that are there already, and what shall become of each. */
export function ImportCollisions(props: ImportCollisionsProps) {
  const { rows, defaultDecision, onDecide, children } = props
  // Rows without a collision yield an empty list and vanish: five rows with two collisions give
  // two lines. The copy's fault counts only while 'create_new' is chosen, and goes away with
  // another decision.
  const met = useMemo(
    () =>
      rows.flatMap(({ rowNumber, mapped, collision }) =>
        collision
          ? [
              {
                id: String(rowNumber),
                rowNumber,
                match: `${collision.matchKey} ${collision.matchValue}`,
                existing: fieldsOf(collision.existing),
                incoming: fieldsOf(mapped),
                decision: collision.decision,
                fault: collision.decision === 'create_new' ? collision.copyFault : null,
              },
            ]
          : [],
      ),
    [rows],
  )
  const columns: DataColumn<(typeof met)[number]>[] = [
    { key: 'match', header: 'Match', width: 135, searchable: true },
    { key: 'existing', header: 'Existing', searchable: true, sortable: false, hideOnPhone: true },
    { key: 'incoming', header: 'Incoming', searchable: true, sortable: false, hideOnPhone: 'entirely' },
    {
      key: 'decision',
      header: 'Decision',
      width: 240,
      // Passing the row number limits the choice to this row.
      cell: ({ rowNumber, decision, fault }) => (
        <div title={fault ?? undefined}>
          <SegmentedToggle
            className="[&_button]:min-h-7 [&_button]:px-2"
            options={DECISIONS}
            value={decision}
            onChange={(decision) => onDecide(decision, rowNumber)}
          />
          {fault && <p className="text-destructive text-xs">{fault}</p>}
        </div>
      ),
      // The cell is a control, so the CSV gets the decision in words.
      csv: ({ decision }) => labelOf(decision),
    },
  ]
  // The upper toggle shows the default, even when single rows have since been decided otherwise.
  return (
    <Section
      title={`${count(met.length)} ${met.length === 1 ? 'collision' : 'collisions'} found`}
      action={<TriangleAlert aria-hidden className="size-4 text-warning" />}
      note={
        <>
          Decide what to do for each existing record. Default applied:{' '}
          <Badge variant="secondary">{labelOf(defaultDecision)}</Badge>
        </>
      }
    >
      <div className="my-3">
        <SegmentedToggle
          label="Apply to all:"
          options={DECISIONS}
          value={defaultDecision}
          onChange={(decision) => onDecide(decision)}
        />
      </div>
      {children}
      <DataTable label="Collisions" rows={met} columns={columns} inAddress={false} />
    </Section>
  )
}
