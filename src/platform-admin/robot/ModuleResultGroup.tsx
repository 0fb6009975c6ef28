/*
 * Draws the tests of one module as a list item: a button with the tallies and, while open, a table
 * with a row per test. Nothing here keeps state: the parent decides through isOpen and hears of a
 * click through onToggle. Tallies, bar and rows all come from the same results, so they describe
 * just the tests the caller passed in, which in ResultList are those left after filtering.
 */
import { ChevronRight, Info } from 'lucide-react'
import { titled } from '@/shared/capitals'
import { counted } from '@/shared/counted'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { Tooltip } from '@/ui/layers/Tooltip'
import { ResultSign } from './RunSigns'
import { countOf, isPassed, passRate, type RobotResult } from './runs'

interface ModuleResultGroupProps {
  module: string
  results: readonly RobotResult[]
  isOpen: boolean
  onToggle: () => void
}

/** The tests of one module: how many passed, and on a click each of them. */
export function ModuleResultGroup({ module, results, isOpen, onToggle }: ModuleResultGroupProps) {
  const passed = results.filter(isPassed).length
  const failed = countOf(results, 'fail')
  // Everything that is neither passed nor 'fail' lands here, so the three parts add up to the
  // whole: of 10 tests with 7 passed and 1 failed, 2 are left for the warning colour.
  const rest = results.length - passed - failed
  // A part as its share of the bar: 7 of 10 gives 70%. It needs at least one result, since 0 / 0
  // would give NaN; ResultList builds its groups out of tests it has found.
  const width = (part: number) => ({ width: `${(part / results.length) * 100}%` })
  return (
    <li className="border-b">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={onToggle}
        className="focus-ring flex min-h-row w-full flex-wrap items-center gap-x-3 rounded-sm px-2 py-1 text-left hover:bg-muted/60"
      >
        <Chevron isOpen={isOpen} />
        <span className="font-medium">{titled(module) || 'Unnamed'}</span>
        <span className="text-muted-foreground text-xs">{counted(results.length, 'test')}</span>
        <span className="ml-auto flex items-center gap-3 tabular-nums">
          <span aria-hidden className="flex h-1.5 w-20 overflow-hidden rounded-full bg-muted max-sm:hidden">
            <span className="bg-success" style={width(passed)} />
            <span className="bg-destructive" style={width(failed)} />
            <span className="bg-warning" style={width(rest)} />
          </span>
          <span className="w-10 text-right">{passRate(results)}%</span>
          <span className="w-10 text-right text-success">{passed} ✓</span>
          <span className="w-10 text-right text-destructive">{failed > 0 && `${failed} ✗`}</span>
          <span className="w-10 text-right text-warning">{rest > 0 && `${rest} ⚠`}</span>
        </span>
      </button>
      {isOpen && (
        <Table className="mb-3 table-fixed max-sm:min-w-160">
          <TableHeader>
            <TableRow>
              <TableHead className="w-10">
                <span className="sr-only">Status</span>
              </TableHead>
              <TableHead>Test</TableHead>
              <TableHead>Expected</TableHead>
              <TableHead>Actual</TableHead>
              <TableHead className="w-14">
                <span className="sr-only">Error log</span>
              </TableHead>
            </TableRow>
          </TableHeader>
          <TableBody>
            {results.map((result) => (
              <ResultRow key={result.id} result={result} />
            ))}
          </TableBody>
        </Table>
      )}
    </li>
  )
}

/**
 * Points right while closed and, turned by 90 degrees, down while open. It is hidden from screen
 * readers, because the button around it already tells its state through aria-expanded.
 */
export const Chevron = ({ isOpen }: { isOpen: boolean }) => (
  <ChevronRight
    aria-hidden
    className={cn('size-4 shrink-0 text-muted-foreground transition-transform', isOpen && 'rotate-90')}
  />
)

/**
 * Row backgrounds by status. A status without an entry, such as 'pass', yields undefined, and the
 * row stays untinted.
 */
export const TINTS: Partial<Record<string, string>> = {
  fail: 'bg-destructive/8',
  warning: 'bg-warning/10',
  fix: 'bg-info/8',
}

/**
 * Expected and actual texts are cut to two lines, which keeps rows low. The error log stands in a
 * tooltip instead, and its button is there only if the test has one. A test without a status gets
 * no tint, though ResultSign still gives it the warning sign.
 */
function ResultRow({ result }: { result: RobotResult }) {
  const { status, test_name, expected_result, actual_result, error_log } = result
  return (
    <TableRow className={TINTS[status ?? '']}>
      <TableCell>
        <ResultSign status={status} />
      </TableCell>
      <TableCell className="wrap-anywhere">{test_name}</TableCell>
      <TableCell className="text-muted-foreground">
        <span className="line-clamp-2">{expected_result}</span>
      </TableCell>
      <TableCell>
        <span className="line-clamp-2">{actual_result}</span>
      </TableCell>
      <TableCell>
        {error_log && (
          <Tooltip
            side="left"
            className="max-w-100"
            content={
              <pre className="wrap-anywhere max-h-80 overflow-y-auto whitespace-pre-wrap">{error_log}</pre>
            }
          >
            <Button size="sm" variant="ghost" aria-label={`Error log of ${test_name}`}>
              <Info />
            </Button>
          </Tooltip>
        )}
      </TableCell>
    </TableRow>
  )
}
