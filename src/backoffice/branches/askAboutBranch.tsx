/*
 * Asks the user before a branch is switched off, brought back or deleted, and resolves to the
 * answer as a boolean. Switching off and deleting first await readOpenWork and show its lines
 * above the consequences, while bringing back asks at once. Nothing here changes the branch: the
 * caller acts on the answer.
 */
import { Lightbulb } from 'lucide-react'
import { confirm } from '@/ui/layers/confirm'
import { readOpenWork } from './openWork'

interface Asked {
  id: string
  name: string
}

function OpenWork({ lines }: { lines: readonly string[] }) {
  // An empty list draws no box at all, so the dialog then begins with the consequences.
  if (lines.length === 0) return null
  return (
    <div className="mb-3 rounded-md border border-warning/40 bg-warning/10 px-3 py-2 text-left text-foreground">
      <p className="font-medium">Work is going on there right now:</p>
      <ul className="max-h-48 list-disc overflow-y-auto pl-5">
        {lines.map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ul>
    </div>
  )
}

/** Names first who would be stopped in the middle of something. */
export async function mayDeactivate({ id, name }: Asked): Promise<boolean> {
  // Read before the dialog opens, so the lines show that moment and don't change while the user
  // thinks. If the read fails, the promise rejects and no question is asked.
  const lines = await readOpenWork(id)
  return confirm({
    title: 'Deactivate Branch',
    consequence: (
      <>
        <OpenWork lines={lines} />
        <p>
          This will deactivate <strong className="text-foreground">{name}</strong> and move it to the archive.
          The following will happen:
        </p>
        <ul className="my-2 list-disc pl-5 text-left">
          <li>All terminals will be deactivated</li>
          <li>All products will be hidden from POS</li>
          <li>All free tables will be closed</li>
          <li>Sales history and reports are preserved</li>
        </ul>
        <p>
          Sales that a till hasn’t sent yet wait on it until the branch is back and a manager signs in there.
          You can reactivate the branch at any time from the Archived tab.
        </p>
      </>
    ),
    action: 'Deactivate Branch',
  })
}

/**
 * Takes the same argument as the other two but uses only the name, as no open work is looked up.
 */
export const mayReactivate = ({ name }: Asked): Promise<boolean> =>
  confirm({
    title: 'Reactivate Branch',
    consequence: (
      <>
        This will restore <strong className="text-foreground">{name}</strong> back to active status. The
        terminals, products and tables that were switched off with it come back.
      </>
    ),
    action: 'Reactivate Branch',
  })

/**
 * Reads the open work afresh, as mayDeactivate does, and is the one question of the three that is
 * marked destructive.
 */
export async function mayDelete({ id, name }: Asked): Promise<boolean> {
  const lines = await readOpenWork(id)
  return confirm({
    title: 'Delete Branch',
    consequence: (
      <>
        <OpenWork lines={lines} />
        <p>
          Are you sure you want to permanently delete <strong className="text-foreground">{name}</strong>?
          This will remove all terminals, stock, and sales data, also sales that a till hasn’t sent yet.
          Journals and invoices stay. This action cannot be undone.
        </p>
        <p className="mt-2 flex gap-2">
          <Lightbulb aria-hidden className="mt-0.5 size-4 shrink-0 text-warning" />
          Consider deactivating instead — it preserves history and can be reversed.
        </p>
      </>
    ),
    action: 'Delete Permanently',
    destructive: true,
  })
}
