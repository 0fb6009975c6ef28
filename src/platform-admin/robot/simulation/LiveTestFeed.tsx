/*
 * Shows the last few results of a run while they come in, with the newest at the foot and raised
 * by an animation. It keeps no results itself: the parent passes the whole list, from which the
 * tail is cut at each render. The header's figure still counts the whole list.
 */
import { useEffect, useRef } from 'react'
import { cn } from '@/ui/cn'
import type { SuiteResult } from '../robotFunctions'
import { signOf } from '../runs'

/**
 * The effect below goes by the full count, so scrolling continues when the number of rows no
 * longer grows.
 */
const SHOWN = 6

/** The newest results. */
export function LiveTestFeed({ results }: { results: readonly SuiteResult[] }) {
  const list = useRef<HTMLOListElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new result is what it follows
  useEffect(() => void list.current?.scrollTo({ top: list.current.scrollHeight }), [results.length])
  // Must stay below the hooks, which have to run in the same order at each render.
  if (results.length === 0) return null
  // Of ten results, first is 4 and places 4 to 9 are shown. Added to the index it gives a row's
  // place in the whole list, so a row keeps its key when the window moves on.
  const first = Math.max(0, results.length - SHOWN)
  return (
    <div className="rounded-md border">
      <p className="flex items-center gap-2 border-b px-3 py-1.5 text-xs">
        <span aria-hidden className="size-2 animate-pulse rounded-full bg-success" />
        Live Test Feed
        <span className="ml-auto text-muted-foreground tabular-nums">{results.length} results</span>
      </p>
      <ol ref={list} className="max-h-25 overflow-y-auto px-3 py-1.5 text-xs">
        {results.slice(first).map(({ status, test_name, module, actual_result }, at) => (
          <li
            // biome-ignore lint/suspicious/noArrayIndexKey: results have no name of their own, and keep their place
            key={first + at}
            className={cn(
              'rounded-sm px-1 py-0.5',
              first + at === results.length - 1 && 'animate-rise bg-accent',
              status === 'fail' && 'bg-destructive/8',
            )}
          >
            {signOf(status)} {test_name || module}
            {actual_result && (
              <span className="block truncate pl-5 text-muted-foreground">{actual_result}</span>
            )}
          </li>
        ))}
      </ol>
    </div>
  )
}
