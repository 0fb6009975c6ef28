import { sastTimeString } from '@/shared/tradingDay'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { Section } from '@/ui/page/Section'

export interface ScanHistoryEntry {
  barcode: string
  productName: string
  status: 'known' | 'assigned'
  at: number
}

/** What was scanned since the page was opened, the latest first. */
export function ScanList({ scans }: { scans: readonly ScanHistoryEntry[] }) {
  return (
    <Section title="This session" note="Last 50 scans on this device." className="mt-3">
      {scans.length === 0 ? (
        <p className="text-muted-foreground">No scans yet.</p>
      ) : (
        <Table className="-mx-3">
          <TableHeader>
            <TableRow>
              <TableHead>Time</TableHead>
              <TableHead>Barcode</TableHead>
              <TableHead>Product</TableHead>
              <TableHead>Result</TableHead>
            </TableRow>
          </TableHeader>
          <TableBody>
            {scans.map(({ barcode, productName, status, at }) => (
              <TableRow key={`${at} ${barcode}`}>
                <TableCell className="text-muted-foreground tabular-nums">{sastTimeString(at)}</TableCell>
                <TableCell className="tabular-nums">{barcode}</TableCell>
                <TableCell className="w-full font-medium">{productName}</TableCell>
                <TableCell className="whitespace-nowrap text-muted-foreground">
                  {status === 'assigned' ? 'Assigned' : 'Already known'}
                </TableCell>
              </TableRow>
            ))}
          </TableBody>
        </Table>
      )}
    </Section>
  )
}
