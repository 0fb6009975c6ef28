/*
 * Draws the lines kept with a recipe version as a table with a total below. It computes nothing
 * but that total: quantities, waste and costs are shown as they were saved, so later price changes
 * don't alter them. Both the version dialog of a single recipe and the version detail of the
 * governance page hand their snapshot to it.
 */
import { money } from '@/shared/officeText'
import {
  Table,
  TableBody,
  TableCell,
  TableFooter,
  TableHead,
  TableHeader,
  TableRow,
} from '@/ui/dataTable/Table'
import { Badge } from '@/ui/figures/Badge'
import type { KeptLine } from './recipeVersions'

/** The recipe as it was when a version was saved. */
export function VersionLines({ lines }: { lines: readonly KeptLine[] }) {
  // A cost that is null, missing or not a number counts as zero, so one bad line can't turn the
  // total into NaN: 1.5, null and "2" give 3.5.
  const total = lines.reduce((sum, { cost }) => sum + (Number(cost) || 0), 0)
  // The cost cell applies the same fallback as the total, so the column adds up to what the footer
  // says. Waste of zero or null shows a dash, while 5 shows 5%.
  return (
    <Table aria-label="Ingredients Snapshot">
      <TableHeader>
        <TableRow>
          <TableHead className="pl-0">Component</TableHead>
          <TableHead numeric>Qty</TableHead>
          <TableHead>Unit</TableHead>
          <TableHead numeric>Waste%</TableHead>
          <TableHead numeric>Cost</TableHead>
          <TableHead className="pr-0">Type</TableHead>
        </TableRow>
      </TableHeader>
      <TableBody>
        {lines.map((line, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: what is kept never changes, and may name a component twice
          <TableRow key={place}>
            <TableCell className="wrap-anywhere pl-0">{line.component_name}</TableCell>
            <TableCell numeric>{line.quantity}</TableCell>
            <TableCell>{line.unit}</TableCell>
            <TableCell numeric>{Number(line.waste_factor) > 0 ? `${line.waste_factor}%` : '-'}</TableCell>
            <TableCell numeric>{money(Number(line.cost) || 0)}</TableCell>
            <TableCell className="pr-0">
              {line.is_sub_recipe ? <Badge variant="secondary">Sub-recipe</Badge> : 'Direct'}
            </TableCell>
          </TableRow>
        ))}
      </TableBody>
      <TableFooter>
        <TableRow>
          <TableCell colSpan={4} className="pl-0">
            Total
          </TableCell>
          <TableCell numeric>{money(total)}</TableCell>
          <TableCell />
        </TableRow>
      </TableFooter>
    </Table>
  )
}
