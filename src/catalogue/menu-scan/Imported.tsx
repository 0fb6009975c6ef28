import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { Alert } from '@/ui/page/Alert'
import { PageHeader } from '@/ui/page/PageHeader'
import type { MenuImport } from './menuScan'

export function Imported({ summary, onAgain }: { summary: MenuImport; onAgain: () => void }) {
  const { refused } = summary
  const figures = [
    ['Departments', summary.departments],
    ['Products', summary.products],
    ['Modifier Groups', summary.modifier_groups],
  ] as const
  return (
    <>
      <PageHeader title="Import Complete" actions={<Button onClick={onAgain}>Scan Another Menu</Button>} />
      <dl className="flex gap-x-8 sm:gap-x-12">
        {figures.map(([caption, figure]) => (
          <div key={caption} className="flex flex-col-reverse">
            <dt className="text-muted-foreground">{caption}</dt>
            <dd className="font-semibold text-[1.75rem] tabular-nums leading-10">{figure}</dd>
          </div>
        ))}
      </dl>
      {refused.length > 0 && (
        <Alert variant="warning" title={`${refused.length} left out`}>
          <ul className="grid gap-1">
            {refused.map(({ name, ...reason }, place) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes, and two may have one name
              <li key={place}>
                {name}: {failureText(reason)}
              </li>
            ))}
          </ul>
        </Alert>
      )}
    </>
  )
}
