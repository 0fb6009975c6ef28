/*
 * Shows one document read-only inside a dialog: number and status on top, then the facts, then a
 * table of its lines. It reads and changes nothing by itself; the caller hands over everything
 * ready to be shown. The dialog around it is the caller's too, since only its header and body are
 * rendered here.
 */
import { figure, money } from '@/shared/officeText'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { State } from '@/ui/figures/State'
import { DialogBody, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { Facts } from '@/ui/page/Facts'

interface DocumentDetailsProps {
  number: string | null
  /**
   * Printed as it stands, so the caller passes the wording for the reader and not a stored code.
   */
  status: string
  /** Those without a text are left out. */
  facts: readonly (readonly [label: string, text: string | null | undefined])[]
  /** Delivery notes name no prices. */
  withPrices?: boolean
  /**
   * The ids serve as row keys and must differ within a document. The line total is looked at only
   * when prices are asked for.
   */
  lines: readonly {
    id: string
    description: string | null
    quantity: number
    line_total_excl: number | null
  }[]
}

/** All that was written into a document, to be read. */
export function DocumentDetails({ number, status, facts, lines, withPrices = false }: DocumentDetailsProps) {
  // Null, undefined and empty texts are all skipped, so callers can list each fact without
  // checking it first. Line breaks within a text are kept, as in an address of several lines.
  return (
    <>
      <DialogHeader>
        <div className="flex items-center gap-3">
          <DialogTitle>{number ?? 'Not numbered yet'}</DialogTitle>
          <State>{status}</State>
        </div>
      </DialogHeader>
      <DialogBody className="grid grid-cols-1 gap-4">
        <Facts
          facts={facts.flatMap(([label, text]) =>
            text ? [{ label, value: <span className="wrap-anywhere whitespace-pre-line">{text}</span> }] : [],
          )}
        />
        {lines.length === 0 ? (
          <p className="text-muted-foreground">No lines</p>
        ) : (
          <Table>
            <TableHeader>
              <TableRow>
                <TableHead className="pl-0">Description</TableHead>
                <TableHead numeric>Qty</TableHead>
                {withPrices && <TableHead numeric>Line (excl)</TableHead>}
              </TableRow>
            </TableHeader>
            <TableBody>
              {lines.map(({ id, description, quantity, line_total_excl }) => (
                <TableRow key={id}>
                  <TableCell className="pl-0">{description}</TableCell>
                  <TableCell numeric>{figure(quantity)}</TableCell>
                  {withPrices && <TableCell numeric>{money(line_total_excl)}</TableCell>}
                </TableRow>
              ))}
            </TableBody>
          </Table>
        )}
      </DialogBody>
    </>
  )
}
