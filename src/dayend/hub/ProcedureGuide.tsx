/*
 * Shows a fixed guide to cashing up as an accordion, built from the table of blocks below. Each
 * block becomes one item with its title as the trigger and its points as a list. Nothing is loaded
 * or kept in state here, and several items can be open at the same time.
 */
import { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from '@/ui/page/Accordion'
import { Section } from '@/ui/page/Section'

/**
 * These texts are not tied to the code they describe. Whoever moves the Z-report out of step 4 of
 * the wizard, or changes the steps of the close, has to change the words here by hand. A title
 * serves as both key and accordion value, so no two blocks may share one; the points of a block
 * must differ too, as they are keys.
 */
const BLOCKS = [
  {
    title: 'Before You Start',
    points: [
      'Every table is closed: none is occupied.',
      'Held orders and open tabs are completed, paid or voided.',
      'No transaction is pending on a terminal.',
      'A cash counting sheet and the contents of the drawer are at hand.',
    ],
  },
  {
    title: 'X-Report (Mid-Shift)',
    points: [
      'A snapshot of the current shift. It resets nothing.',
      'Run it with the shift report button of the till.',
    ],
  },
  {
    title: 'Z-Report (End Shift)',
    points: [
      "The final report of a shift: it closes the shift and resets the terminal's counters.",
      'The wizard produces its data in step 4.',
    ],
  },
  {
    title: 'Management Reports',
    points: [
      'After the close there is the Daily Cash-Up Report, to print as an A4 slip or to send by e-mail.',
      'It has total sales, cash and card, VAT, discounts, loyalty redemptions, the cash variance and sales by hour.',
    ],
  },
  {
    title: 'Correct Cash-Up Procedure',
    isOrdered: true,
    points: [
      'Close all tables, tabs and held orders.',
      'Run an X-report.',
      'Open the day-end close and confirm the trading date.',
      'Count the cash with the denomination grid, from R200 down to 5c.',
      'Review the reconciliation and explain any variance over R5.',
      'Print or e-mail the daily report.',
      'Clock out the staff, if you wish.',
      "Confirm and close the day. This locks the date's transactions.",
    ],
  },
]

export function ProcedureGuide() {
  return (
    <Section title="Cash-Up Procedure Guide" className="border-t pt-6">
      <Accordion type="multiple">
        {BLOCKS.map(({ title, points, isOrdered }) => {
          // Only the procedure sets isOrdered and gets numbers; elsewhere it is undefined, which
          // gives bullets. The capital letter matters, since JSX would take a lower-case name for
          // a literal tag.
          const List = isOrdered ? 'ol' : 'ul'
          return (
            <AccordionItem key={title} value={title}>
              <AccordionTrigger>{title}</AccordionTrigger>
              <AccordionContent>
                <List className={isOrdered ? 'list-decimal pl-6' : 'list-disc pl-6'}>
                  {points.map((point) => (
                    <li key={point}>{point}</li>
                  ))}
                </List>
              </AccordionContent>
            </AccordionItem>
          )
        })}
      </Accordion>
    </Section>
  )
}
