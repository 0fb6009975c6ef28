/*
 * Draws the lines of a delivery that is being captured, and lets quantity and unit cost be
 * corrected or a line be removed. The lines belong to the parent: a row reports the fields it
 * changed, DraftLines puts them into a new array and hands that to onChange, and the parent passes
 * the result back in. Totals, cost changes and flags are worked out from the lines at each render,
 * so they follow an edit without state of their own.
 */
import { X } from 'lucide-react'
import { count, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { NumberField } from '@/ui/fields/NumberField'
import { State } from '@/ui/figures/State'
import { Section } from '@/ui/page/Section'
import { costChange, type DraftLine, draftTotal, isCostFlagged, lineTotal } from './delivery'

interface DraftLinesProps {
  lines: readonly DraftLine[]
  onChange: (lines: DraftLine[]) => void
}

/**
 * Keyed by tracking_mode. Goods with another mode, or none, find no entry and get no badge.
 */
const CAPTURED_LATER: Record<string, string> = {
  serial: 'serial capture at receive',
  batch: 'batch capture at receive',
}

export function DraftLines({ lines, onChange }: DraftLinesProps) {
  // Counted for the heading, where one gives "1 cost flag" and two "2 cost flags"; at zero the
  // badge is left out.
  const flagged = lines.filter(isCostFlagged).length
  const serials = lines.filter(({ goods }) => goods.tracking_mode === 'serial').length
  // Finds the line by identity, so it must be the very object from the current lines; a copy would
  // match nothing and the edit would be lost. The spread keeps key, by which React keeps the row
  // and its focused field while somebody types.
  const change = (line: DraftLine, changes: Partial<DraftLine>) =>
    onChange(lines.map((other) => (other === line ? { ...line, ...changes } : other)))

  return (
    <Section
      title={`Draft lines (${count(lines.length)})`}
      action={
        <span className="flex flex-wrap items-baseline gap-x-4 tabular-nums">
          {flagged > 0 && <State needs="now">{`${flagged} cost flag${flagged === 1 ? '' : 's'}`}</State>}
          {serials > 0 && <State>{`${serials} serial-tracked`}</State>}
          <span className="font-semibold">{`Total excl: ${money(draftTotal(lines))}`}</span>
        </span>
      }
    >
      {lines.length === 0 ? (
        <p className="text-muted-foreground">Nothing captured yet — scan, photograph or type a line.</p>
      ) : (
        <Table>
          <TableHeader>
            <TableRow>
              <TableHead>Product</TableHead>
              <TableHead numeric>Qty</TableHead>
              <TableHead numeric>Unit cost</TableHead>
              <TableHead numeric className="max-sm:hidden">
                Last cost
              </TableHead>
              <TableHead numeric className="max-sm:hidden">
                Line total
              </TableHead>
              <TableHead className="w-10" />
            </TableRow>
          </TableHeader>
          <TableBody>
            {lines.map((line) => (
              <Line
                key={line.key}
                line={line}
                onChange={(changes) => change(line, changes)}
                onRemove={() => onChange(lines.filter((other) => other !== line))}
              />
            ))}
          </TableBody>
        </Table>
      )}
    </Section>
  )
}

interface LineProps {
  line: DraftLine
  /**
   * Takes just the fields that changed; an emptied number field reports 0 rather than null.
   */
  onChange: (changes: Partial<DraftLine>) => void
  onRemove: () => void
}

function Line({ line, onChange, onRemove }: LineProps) {
  const { goods, quantity, unitCost, source } = line
  // A percentage, printed rounded and only on a flagged line: 12.4 becomes +12% and -8.6 becomes
  // -9%. The assertions in the cell rely on costChange giving a number whenever isCostFlagged is
  // true.
  const change = costChange(line)
  const later = CAPTURED_LATER[goods.tracking_mode ?? '']
  return (
    <TableRow className={isCostFlagged(line) ? 'bg-destructive/5' : undefined}>
      <TableCell>
        {goods.name}
        {goods.sku && <span className="text-muted-foreground text-xs">{` · ${goods.sku}`}</span>}
        <span className="flex flex-wrap gap-1">
          <State>{source}</State>
          {later && <State needs="soon">{later}</State>}
        </span>
      </TableCell>
      <TableCell numeric>
        <NumberField
          aria-label={`Quantity of ${goods.name}`}
          className="w-14 sm:w-20"
          decimals={3}
          trimZeros
          value={quantity}
          onValueChange={(value) => onChange({ quantity: value ?? 0 })}
        />
      </TableCell>
      <TableCell numeric>
        <NumberField
          aria-label={`Unit cost of ${goods.name}`}
          className="w-24"
          min={0}
          decimals={4}
          trimZeros
          value={unitCost}
          onValueChange={(value) => onChange({ unitCost: value ?? 0 })}
        />
      </TableCell>
      <TableCell numeric className="max-sm:hidden">
        {goods.cost_excl ? money(goods.cost_excl) : '—'}
        {isCostFlagged(line) && (
          <span className="block text-destructive text-xs">
            {`${change! > 0 ? '+' : ''}${Math.round(change!)}%`}
          </span>
        )}
      </TableCell>
      <TableCell numeric className="max-sm:hidden">
        {money(lineTotal(line))}
      </TableCell>
      <TableCell>
        <Button size="icon" variant="ghost" aria-label={`Remove ${goods.name}`} onClick={onRemove}>
          <X />
        </Button>
      </TableCell>
    </TableRow>
  )
}
