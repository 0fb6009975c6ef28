/*
 * Lets the user pick a month of one register and either certify it or print it again. The chosen
 * month drives everything: it is looked up among the packs already made, and the result decides
 * between the Print button and the Generate button with its notice of open matters. Certifying
 * creates the pack first and builds the paper from what comes back; printing again builds the same
 * paper from the pack that was found. Both ways end in the hidden print frame and close the
 * dialog.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { newId } from '@/shared/ids'
import { monthName } from '@/shared/officeText'
import { printHtmlInHiddenFrame } from '@/shared/printPage'
import { addDays, sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Select } from '@/ui/fields/Select'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { useSave } from '@/ui/record/useSave'
import { OpenMattersNotice } from './OpenMattersNotice'
import { packPaper } from './registerPaper'
import {
  generateCertificationPack,
  openMattersQuery,
  packsQuery,
  type RegisterType,
  SHOWS_ENTRIES,
  type Store,
} from './registers'

/**
 * Two years of months, counting the latest one offered.
 */
const MONTHS_OFFERED = 24

/**
 * The day before the first always falls in the previous month, whatever its length: '2024-03'
 * gives 2024-03-01, then 2024-02-29, then '2024-02'. January steps back into December of the year
 * before.
 */
const monthBefore = (month: string) => addDays(`${month}-01`, -1).slice(0, 7)
/**
 * 31 days after the first always lands in the next month, and never beyond it. For '2024-02' that
 * is 2024-03-03, cut to '2024-03', and the day before 2024-03-01 is 2024-02-29.
 */
const lastDayOf = (month: string) => addDays(`${addDays(`${month}-01`, 31).slice(0, 7)}-01`, -1)

/** The months that are over, the latest first. On its last day a month can be certified too. */
function closedMonths(today = sastDateString()): string[] {
  // On 2024-04-29 the list starts with '2024-03'; on 2024-04-30 it starts with '2024-04'.
  const first = lastDayOf(today.slice(0, 7)) === today ? today.slice(0, 7) : monthBefore(today.slice(0, 7))
  const months = [first]
  // Each step goes back from the last month added, which is there from the start because the list
  // begins with one.
  while (months.length < MONTHS_OFFERED) months.push(monthBefore(months.at(-1)!))
  return months
}

interface CertifyMonthProps {
  store: Store
  type: RegisterType
  onClose: () => void
}

/** Closes a month of a register, and prints it for the officer. A month that is closed can be printed again. */
export function CertifyMonth({ store, type, onClose }: CertifyMonthProps) {
  // Worked out once when the dialog opens, so the choices don't shift if midnight passes
  // meanwhile.
  const [months] = useState(closedMonths)
  // Starts on the previous month even on a month's last day, when the current month heads the list
  // and has to be chosen on purpose.
  const [month, setMonth] = useState(() => monthBefore(sastDateString().slice(0, 7)))
  // Made here and not at the click, so pressing Generate again after a failure sends the same id
  // for the same month.
  const [id, setId] = useState(newId)
  const { data: matters } = useQuery(openMattersQuery(store.branchId))
  const { data: packs = [] } = useQuery(packsQuery(store.branchId, type))
  // Matches on the start of the date: '2024-02-01' begins with '2024-02'.
  const pack = packs.find(({ period_start }) => period_start.startsWith(month))
  // The assertion holds because the Print button, which alone runs this, is rendered only when a
  // pack was found.
  const printing = useSave(async () => printHtmlInHiddenFrame(await packPaper(pack!)), { onSaved: onClose })
  const certifying = useSave(() => generateCertificationPack(store, type, id, month), {
    success: 'Certification pack generated — print for DFO signature within 7 days',
    refresh: [...SHOWS_ENTRIES, 'fc_certification_packs'],
    // By now the month is certified. Should building the paper fail, the pack still exists and can
    // be printed from this dialog when it is opened again.
    async onSaved(made) {
      onClose()
      printHtmlInHiddenFrame(await packPaper(made))
    },
  })
  return (
    <Dialog open onOpenChange={(isOpen) => isOpen || onClose()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>Generate certification pack (Reg 37(5))</DialogTitle>
          <DialogDescription>
            A month-end paginated register must be delivered to your DFO within 7 days for signature and date
            stamp. Generating this pack <strong>locks the covered period</strong> — no further entries may be
            inserted with dates inside it.
          </DialogDescription>
        </DialogHeader>
        <DialogBody className="grid gap-4">
          <Field label="Month" hint={pack && 'This month is certified. It can be printed again.'}>
            {(field) => (
              <Select
                {...field}
                value={month}
                onValueChange={(value) => {
                  setMonth(value)
                  // Another month is another pack, so it must not reuse the id meant for the month
                  // chosen before.
                  setId(newId())
                }}
                options={months.map((value) => ({ value, label: monthName(value) }))}
              />
            )}
          </Field>
          {!pack && <OpenMattersNotice matters={matters} until={lastDayOf(month)} />}
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" onClick={onClose}>
            Cancel
          </Button>
          {pack ? (
            <Button disabled={printing.isPending} onClick={() => printing.mutate()}>
              Print
            </Button>
          ) : (
            <Button disabled={certifying.isPending} onClick={() => certifying.mutate()}>
              Generate & Print
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
