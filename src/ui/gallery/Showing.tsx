import { Button } from '@/ui/Button'
import {
  Table,
  TableBody,
  TableCell,
  TableFooter,
  TableHead,
  TableHeader,
  TableRow,
} from '@/ui/dataTable/Table'
import { Avatar } from '@/ui/figures/Avatar'
import { Badge } from '@/ui/figures/Badge'
import { Progress } from '@/ui/figures/Progress'
import { Example, Section } from '@/ui/gallery/Section'
import { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from '@/ui/page/Accordion'
import { Alert } from '@/ui/page/Alert'
import { Card } from '@/ui/page/Card'
import { Skeleton } from '@/ui/page/Skeleton'

const SALES = [
  { slip: 'LS-10482', cashier: 'Thandi Mokoena', state: 'Paid', total: '184.50' },
  { slip: 'LS-10481', cashier: 'Pieter van Wyk', state: 'Refunded', total: '1 249.00' },
  { slip: 'LS-10480', cashier: 'Aisha Patel', state: 'Paid', total: '38.00' },
]

export function Showing() {
  return (
    <Section title="Showing things">
      <Example title="Table" wide>
        <Card>
          <Table>
            <TableHeader>
              <TableRow>
                <TableHead>Slip</TableHead>
                <TableHead>Cashier</TableHead>
                <TableHead>State</TableHead>
                <TableHead numeric>Total</TableHead>
              </TableRow>
            </TableHeader>
            <TableBody>
              {SALES.map((sale) => (
                <TableRow key={sale.slip}>
                  <TableCell className="font-medium">{sale.slip}</TableCell>
                  <TableCell>
                    <span className="flex items-center gap-2">
                      <Avatar name={sale.cashier} className="size-6 text-[0.625rem]" /> {sale.cashier}
                    </span>
                  </TableCell>
                  <TableCell>
                    <Badge variant={sale.state === 'Paid' ? 'success' : 'warning'}>{sale.state}</Badge>
                  </TableCell>
                  <TableCell numeric>{sale.total}</TableCell>
                </TableRow>
              ))}
            </TableBody>
            <TableFooter>
              <TableRow>
                <TableCell colSpan={3}>Total</TableCell>
                <TableCell numeric>1 471.50</TableCell>
              </TableRow>
            </TableFooter>
          </Table>
        </Card>
      </Example>
      <Example title="Alert" wide>
        <Alert>The next stock count is on Monday.</Alert>
        <Alert variant="success" title="Day closed">
          All 214 sales are with the back office.
        </Alert>
        <Alert variant="warning" title="Working offline">
          Sales are kept on this till and sent when the network is back.
        </Alert>
        <Alert
          variant="destructive"
          title="The prices could not be saved"
          actions={
            <Button size="sm" variant="outline">
              Try again
            </Button>
          }
        >
          Nothing was changed.
        </Alert>
      </Example>
      <Example title="Accordion">
        <Card className="px-4">
          <Accordion type="single" collapsible defaultValue="vat">
            <AccordionItem value="vat">
              <AccordionTrigger>Which goods are zero-rated?</AccordionTrigger>
              <AccordionContent>Brown bread, maize meal, milk, eggs, fruit and vegetables.</AccordionContent>
            </AccordionItem>
            <AccordionItem value="tips">
              <AccordionTrigger>Where do tips go?</AccordionTrigger>
              <AccordionContent>To the waiter who closed the table.</AccordionContent>
            </AccordionItem>
          </Accordion>
        </Card>
      </Example>
      <Example title="Progress, Avatar, Skeleton">
        <Progress label="Sending sales" value={140} max={214} />
        <Progress label="Connecting" value={null} />
        <div className="flex items-center gap-3">
          <Avatar name="Thandi Mokoena" />
          <Avatar name="Pieter van Wyk" className="size-10 text-sm" />
          <div className="grid flex-1 gap-1.5">
            <Skeleton className="h-4 w-2/3" />
            <Skeleton className="h-3 w-1/3" />
          </div>
        </div>
      </Example>
    </Section>
  )
}
