import { useState } from 'react'
import { storedJson } from '@/shared/stored'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { WIDE_CARD } from '@/ui/ground'
import { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from '@/ui/page/Accordion'

const KEY = 'routing-help'
/** Whoever has read it finds the printers at the top of the page next time. */
const STORED = 'tillora.printers.help'

const STEPS = [
  {
    title: 'Create Kitchen Stations',
    text: 'Under Kitchen → Manage Stations. For example: Hot Kitchen, Bar, Grill, Cold Prep.',
  },
  {
    title: 'Add Printers (this page)',
    text: 'Press "Add Printer", choose the type "Kitchen Printer" and then its station. For receipts choose "Thermal Slip" and a terminal.',
  },
  {
    title: 'Assign Products to Stations',
    text: 'Set the "Kitchen Station" of each product in the product editor, or of whole departments at once under Manage Stations. What has none goes to the default kitchen printer.',
  },
]

const EXAMPLE = [
  ['Cheeseburger', 'Grill', 'Grill Epson (192.168.1.50)'],
  ['Caesar Salad', 'Cold Prep', 'Cold Prep Epson'],
  ['Mojito', 'Bar', 'Bar Star TSP100 (USB)'],
  ['(unassigned)', '—', 'Default kitchen printer (fallback)'],
]

export function RoutingHelp() {
  const [open, setOpen] = useState(() => storedJson(STORED, KEY))
  function change(next: string) {
    setOpen(next)
    try {
      localStorage.setItem(STORED, JSON.stringify(next))
    } catch {
      // It opens again next time.
    }
  }
  return (
    <Accordion type="single" collapsible value={open} onValueChange={change} className={`${WIDE_CARD} px-3`}>
      <AccordionItem value={KEY}>
        <AccordionTrigger>
          <span>
            How does printing route work? — Read this first{' '}
            <span className="block font-normal text-muted-foreground text-xs">
              Product → Kitchen Station → Printer. 3 steps to set up.
            </span>
          </span>
        </AccordionTrigger>
        <AccordionContent className="grid gap-5 pt-1">
          <section>
            <h4 className="font-semibold">The Routing Chain</h4>
            <p className="max-w-prose">
              Product → Kitchen Station → Printer: each item of a sale finds its station, and then that
              station's printer. Items without a station go to the default kitchen printer.
            </p>
          </section>
          <ol className="grid gap-x-8 gap-y-4 md:grid-cols-3">
            {STEPS.map(({ title, text }, place) => (
              <li key={title}>
                <p className="text-muted-foreground text-xs">STEP {place + 1}</p>
                <p className="font-medium">{title}</p>
                <p className="text-muted-foreground">{text}</p>
              </li>
            ))}
          </ol>
          <div className="grid gap-x-12 gap-y-5 lg:grid-cols-[3fr_2fr]">
            <section className="min-w-0">
              <h4 className="font-semibold">Example Setup</h4>
              <HelpTable head={['Product', 'Station', 'Printer']} rows={EXAMPLE} />
            </section>
            <section>
              <h4 className="font-semibold">What happens at the POS:</h4>
              <p className="text-pretty">
                When the cashier sends an order to the kitchen, its items are grouped by station and go to
                that station's printer. The kitchen's screens show them at once. A printer that is offline is
                tried again by itself, and the till warns.
              </p>
            </section>
          </div>
        </AccordionContent>
      </AccordionItem>
    </Accordion>
  )
}

export function HelpTable({ head, rows }: { head: string[]; rows: string[][] }) {
  return (
    <Table>
      <TableHeader>
        <TableRow>
          {head.map((text) => (
            <TableHead key={text} className="first:pl-0">
              {text}
            </TableHead>
          ))}
        </TableRow>
      </TableHeader>
      <TableBody>
        {rows.map((row) => (
          <TableRow key={row[0]}>
            {row.map((text) => (
              <TableCell key={text} className="first:pl-0">
                {text}
              </TableCell>
            ))}
          </TableRow>
        ))}
      </TableBody>
    </Table>
  )
}
