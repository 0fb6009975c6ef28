/*
 * Shows the results of a run as a scrolling list of groups that open and close, one for each
 * category. The groups are built anew from the flat results on each render, and the one thing
 * remembered here is which of them are closed. Each header sums up its group, so a closed one
 * still tells how it went.
 */
import { useEffect, useRef, useState } from 'react'
import { groupBy } from '@/shared/groupBy'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import { Chevron, TINTS } from '../ModuleResultGroup'
import { ResultSign } from '../RunSigns'
import { countOf } from '../runs'
import type { VisualResult } from './visualRun'

/** What came in so far, by the steps of the day. The newest stays in sight. */
export function VisualResults({ results }: { results: readonly VisualResult[] }) {
  // Holds the closed categories and not the open ones, so a category that turns up in the middle
  // of a run starts open and its results are seen at once.
  const [closed, setClosed] = useState<ReadonlySet<string>>(new Set())
  // Scrolled to its full height whenever the number of results changes. Opening or closing a group
  // leaves that number as it is, so the reader is not moved away from what was clicked.
  const list = useRef<HTMLUListElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new result is what it follows
  useEffect(() => void list.current?.scrollTo({ top: list.current.scrollHeight }), [results.length])
  function toggle(category: string) {
    // A copy, because React compares by identity: changing the set in place and handing it back
    // would not draw the list again.
    const next = new Set(closed)
    // `delete` tells whether the category was in the set. If it was, the group is open now; if
    // not, it is added and so closed.
    if (!next.delete(category)) next.add(category)
    setClosed(next)
  }
  return (
    <ul ref={list} aria-label="Results" className="max-h-[450px] overflow-y-auto rounded-md border">
      {[...groupBy(results, ({ category }) => category)].map(([category, listed]) => (
        <VisualResultCategory
          key={category}
          category={category}
          results={listed}
          isOpen={!closed.has(category)}
          onToggle={() => toggle(category)}
        />
      ))}
    </ul>
  )
}

interface VisualResultCategoryProps {
  category: string
  results: readonly VisualResult[]
  isOpen: boolean
  onToggle: () => void
}

function VisualResultCategory({ category, results, isOpen, onToggle }: VisualResultCategoryProps) {
  // Passes and failures are counted apart, while the badge counts everything. With 10 results, 7
  // passed and 1 failed, the other 2 are warnings or fixes and show in the badge alone.
  const failed = countOf(results, 'fail')
  return (
    <li className="border-b last:border-b-0">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={onToggle}
        className="focus-ring flex min-h-row w-full items-center gap-2 px-3 py-1 text-left hover:bg-muted/60"
      >
        <Chevron isOpen={isOpen} />
        <span className="grow font-medium">{category}</span>
        <span className="text-success tabular-nums">{countOf(results, 'pass')}✓</span>
        {failed > 0 && <span className="text-destructive tabular-nums">{failed}✗</span>}
        <Badge variant="secondary">{results.length}</Badge>
      </button>
      {isOpen && (
        <ol className="pb-2">
          {results.map((result, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: results have no name of their own, and keep their place
            <VisualResultLine key={at} result={result} />
          ))}
        </ol>
      )}
    </li>
  )
}

/**
 * The colour of the outcome text by status. A status that isn't listed, such as a warning, falls
 * back to the warning colour where this is read.
 */
const COLOURS: Partial<Record<string, string>> = {
  pass: 'text-success',
  fail: 'text-destructive',
  fix: 'font-semibold text-info',
}

/**
 * A warning gets no tint on its row and is marked by its sign and text colour. The outcome after
 * the arrow is left out when it is empty.
 */
function VisualResultLine({ result: { status, action, actual, time } }: { result: VisualResult }) {
  return (
    <li
      className={cn(
        'flex items-start gap-2 border-transparent border-l-2 py-1 pr-3 pl-9',
        status !== 'warning' && TINTS[status],
        status === 'fix' && 'border-info',
      )}
    >
      <ResultSign status={status} className="mt-0.5" />
      <span className="wrap-anywhere min-w-0 grow">
        {action}{' '}
        {actual && (
          <span className={COLOURS[status] ?? 'text-warning'}>
            → {status === 'fix' && '🔧 '}
            {actual}
          </span>
        )}
      </span>
      <span className="shrink-0 text-muted-foreground text-xs tabular-nums">{time}</span>
    </li>
  )
}
