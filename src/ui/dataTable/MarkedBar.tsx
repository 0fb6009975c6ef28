import { Ellipsis, X } from 'lucide-react'
import { useState } from 'react'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import type { FoundRows } from '@/ui/dataTable/foundRows'
import { readForUser } from '@/ui/dataTable/readForUser'
import type { Marks } from '@/ui/dataTable/useMarks'
import { Menu, MenuContent, MenuTrigger } from '@/ui/layers/Menu'
import { type MenuAction, MenuItems } from '@/ui/layers/menuActions'
import { FootBar } from '@/ui/page/FootBar'

type MarkedBarProps<Row> = {
  label: string
  found: FoundRows<Row>
  marks: Marks<Row>
  actions: readonly MenuAction<readonly Row[]>[]
}

/** A phone has room for two buttons beside the number: what doesn't fit folds into the second one. */
const ON_PHONES = 2

export function MarkedBar<Row>({ label, found, marks, actions }: MarkedBarProps<Row>) {
  const { marked, mark, unmark } = marks
  const [isBusy, setIsBusy] = useState(false)

  async function busyWith(work: () => unknown) {
    setIsBusy(true)
    try {
      await work()
    } finally {
      setIsBusy(false)
    }
  }
  const run = (action: MenuAction<readonly Row[]>) =>
    busyWith(async () => {
      const done = await action.onSelect([...marked.values()])
      if (done !== false) unmark()
    })
  const markAll = () =>
    busyWith(async () => {
      const rows = await readForUser(found, label)
      if (rows) mark(rows)
    })

  const inSight = actions.length > ON_PHONES ? ON_PHONES - 1 : ON_PHONES
  const folded = actions.slice(inSight)
  return (
    <FootBar className="-mx-4 flex-wrap py-2 lg:-mx-6 max-sm:mx-0">
      <p className="shrink-0 font-semibold tabular-nums">{count(marked.size)} marked</p>
      {found.count !== undefined && found.count > marked.size && (
        <Button
          variant="ghost"
          size="sm"
          className="px-2 text-muted-foreground max-sm:hidden"
          disabled={isBusy}
          onClick={markAll}
        >
          Mark all {count(found.count)} found
        </Button>
      )}
      <div className="ml-auto flex min-w-0 items-center gap-2">
        {actions.map((action, place) => (
          <Button
            key={action.label}
            variant="outline"
            size="sm"
            disabled={isBusy || action.disabled}
            className={place < inSight ? undefined : 'max-md:hidden'}
            onClick={() => run(action)}
          >
            {action.label}
          </Button>
        ))}
        {folded.length > 0 && (
          <Menu>
            <MenuTrigger asChild>
              <Button
                variant="ghost"
                size="sm"
                className="px-2 md:hidden"
                aria-label="More"
                disabled={isBusy}
              >
                <Ellipsis />
              </Button>
            </MenuTrigger>
            <MenuContent align="end">
              <MenuItems actions={folded.map((action) => ({ ...action, onSelect: () => run(action) }))} />
            </MenuContent>
          </Menu>
        )}
        <Button
          variant="ghost"
          size="sm"
          className="px-2"
          aria-label="Unmark"
          disabled={isBusy}
          onClick={unmark}
        >
          <X />
        </Button>
      </div>
    </FootBar>
  )
}
