/*
 * Asks before a printer is removed and finds out what becomes of the slips that wait on it. The
 * waiting slips and the possible substitutes are worked out first, then put into a confirm dialog
 * with a text on what the branch loses. The choice made inside the dialog is kept in a local
 * variable and handed back once the dialog is answered. Nothing is removed or moved here.
 */
import { useState } from 'react'
import { counted } from '@/shared/counted'
import { Field } from '@/ui/fields/Field'
import { Select } from '@/ui/fields/Select'
import { confirm } from '@/ui/layers/confirm'
import { type BranchPrinter, isKitchenPrinter, isSlipPrinter } from '../branchPrinters'
import { printersInPlaceOf, readWaitingSlips, type WaitingSlip } from './printerRemoval'

/** Beyond these, only their number is said. */
const MOST_NAMED = 10

/** Names what would not be printed, and asks where it shall go. Null when somebody thought better of it. */
export async function confirmRemoval(
  printer: BranchPrinter,
  printers: readonly BranchPrinter[],
): Promise<{ moveTo: string | null } | null> {
  const slips = await readWaitingSlips(printer)
  // With nothing waiting there is nothing to move, so no target is offered or returned.
  const others = slips.length > 0 ? printersInPlaceOf(printer, printers) : []
  // Has to be the same printer that MoveTo shows at first: somebody who confirms without touching
  // the select gets the one on display.
  let moveTo = others[0]?.id ?? null
  const isAgreed = await confirm({
    title: `Remove "${printer.name}"?`,
    consequence: (
      <>
        <p>{lossOf(printer, printers)}</p>
        {slips.length > 0 && (
          <div className="mt-3 grid gap-3 text-foreground">
            <p>{waitingText(slips)}</p>
            {others.length > 0 ? (
              <MoveTo
                printers={others}
                onChoose={(id) => {
                  // A plain variable is enough, as MoveTo keeps its own state for display and this
                  // is read only after the answer.
                  moveTo = id
                }}
              />
            ) : (
              <p>There is no other printer for them: they will be listed as failed.</p>
            )}
          </div>
        )}
      </>
    ),
    action: 'Remove',
    destructive: true,
  })
  // Null means not agreed, while a null inside the object means agreed with no target.
  return isAgreed ? { moveTo } : null
}

/** What the branch does without it. */
function lossOf(gone: BranchPrinter, printers: readonly BranchPrinter[]): string {
  // Printers that are switched off can't stand in, so they don't count.
  const others = printers.filter(({ id, is_active }) => is_active && id !== gone.id)
  if (gone.is_active && isKitchenPrinter(gone)) {
    return others.some(isKitchenPrinter)
      ? 'Its orders go to another kitchen printer from now on.'
      : 'It is the only kitchen printer of this branch. Orders will not be printed without it.'
  }
  if (gone.is_active && isSlipPrinter(gone) && !others.some(isSlipPrinter)) {
    return 'It is the only receipt printer of this branch.'
  }
  return 'This cannot be undone.'
}

/**
 * Three slips of which two belong to A-1 and one has no order count as three, but name A-1 once.
 * Without any order number the brackets are dropped.
 */
function waitingText(slips: readonly WaitingSlip[]): string {
  const orders = [...new Set(slips.flatMap(({ order_number: order }) => order ?? []))]
  const named = orders.slice(0, MOST_NAMED).join(', ') + (orders.length > MOST_NAMED ? ', ...' : '')
  return `Still to be printed on it: ${counted(slips.length, 'slip')}${named && ` (${named})`}.`
}

const NOWHERE = ''

interface MoveToProps {
  printers: readonly BranchPrinter[]
  onChoose: (id: string | null) => void
}

function MoveTo({ printers, onChoose }: MoveToProps) {
  // The assertion holds because this is rendered only when there is at least one other printer.
  const [chosen, setChosen] = useState(printers[0]!.id)
  const options = [
    ...printers.map(({ id, name }) => ({ value: id, label: name })),
    { value: NOWHERE, label: 'Nowhere: list them as failed' },
  ]
  return (
    <Field label="Print them on">
      {(aria) => (
        <Select
          {...aria}
          options={options}
          value={chosen}
          onValueChange={(id) => {
            setChosen(id)
            onChoose(id || null)
          }}
        />
      )}
    </Field>
  )
}
