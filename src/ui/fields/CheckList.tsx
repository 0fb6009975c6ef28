import { Choices, type SearchOption } from '@/ui/fields/Choices'

interface CheckListProps<Option extends SearchOption> {
  options: readonly Option[]
  isTicked: (value: string) => boolean
  onToggle: (option: Option) => void
  searchLabel?: string
  nothingFound?: string
}

/** Any number out of a long list. Enter ticks what the search has found, so that one can type from name to name. */
export function CheckList<Option extends SearchOption>(props: CheckListProps<Option>) {
  const { isTicked, onToggle, ...rest } = props
  return (
    <div className="rounded-md border focus-within:border-ring">
      <Choices many isChosen={isTicked} onChoose={onToggle} className="h-72" {...rest} />
    </div>
  )
}
