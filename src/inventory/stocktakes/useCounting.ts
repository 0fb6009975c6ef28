import { useQueryClient } from '@tanstack/react-query'
import { useCallback, useMemo, useRef, useState } from 'react'
import { useAuth } from '@/core/session/AuthProvider'
import { counted } from '@/shared/counted'
import { isCountExpression, parseCountQuantity } from '@/shared/countQuantity'
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'
import { useLeaveGuard } from '@/ui/record/useLeaveGuard'
import {
  type AskWhere,
  addToCount,
  type Count,
  type CountLine,
  findScanned,
  linesQuery,
  noteCounted,
  saveCount,
  saveNote,
} from './countLines'
import type { Stocktake } from './stocktakes'

/** A count that stands on the screen and not in the backend: it couldn't be read, or not be saved. */
export interface Unsaved {
  text: string
  /** Null where the text is no count. */
  count: Count | null
  problem: string
}

export interface SheetCount {
  id: string
  text: string
  quantity: number
  expression: string | null
}

interface CountingOptions {
  ask: AskWhere
  /** When what is typed was counted. Undefined means now, and null that the user thought better of it. */
  askWhen: () => Promise<string | undefined | null>
}

/** What a counter does with the lines of a count. Each is saved by itself; what isn't stays on the screen. */
export function useCounting(stocktake: Stocktake, { ask, askWhen }: CountingOptions) {
  const client = useQueryClient()
  const userId = useAuth().user?.id ?? ''
  const [unsaved, setUnsaved] = useState<ReadonlyMap<string, Unsaved>>(new Map())
  const latest = useRef(unsaved)
  const { queryKey } = useMemo(() => linesQuery(stocktake.id), [stocktake.id])
  /** One after the other: the second count of a line must know what became of the first. */
  const turns = useRef<Promise<unknown>>(Promise.resolve())
  useLeaveGuard(unsaved.size > 0)

  const change = useCallback((id: string, entry: Unsaved | null) => {
    const next = new Map(latest.current)
    if (entry) next.set(id, entry)
    else next.delete(id)
    latest.current = next
    setUnsaved(next)
  }, [])

  const inTurn = useCallback(<Result>(work: () => Promise<Result>): Promise<Result> => {
    const done = turns.current.then(work)
    turns.current = done.catch(() => {})
    return done
  }, [])

  const lineOf = useCallback(
    (id: string) => client.getQueryData<CountLine[]>(queryKey)?.find((line) => line.id === id),
    [client, queryKey],
  )
  const show = useCallback(
    (line: CountLine) =>
      client.setQueryData<CountLine[]>(queryKey, (lines) =>
        lines?.map((each) => (each.id === line.id ? line : each)),
      ),
    [client, queryKey],
  )

  /** False when it wasn't saved, which has been said by then. */
  const save = useCallback(
    async (id: string, text: string, count: Count): Promise<boolean> => {
      const line = lineOf(id)
      if (!line) return false
      try {
        const saved = await saveCount(line, count, userId, ask)
        change(id, null)
        if (saved) {
          show(saved)
          noteCounted(stocktake, line, saved, userId, count.expression)
        }
        return true
      } catch (error) {
        const problem = failureText(error, 'Line count was not saved')
        // It was counted when it was typed, however late it is saved.
        change(id, { text, count: { ...count, at: count.at ?? new Date().toISOString() }, problem })
        notify.error('Save failed', { description: `${line.name}: ${problem}` })
        return false
      }
    },
    [ask, change, lineOf, show, stocktake, userId],
  )

  const note = useCallback(
    async (id: string, text: string) => {
      const line = lineOf(id)
      if (!line || text === (line.notes ?? '')) return
      try {
        show(await saveNote(line, text))
      } catch (error) {
        notify.error('Save failed', { description: failureText(error, 'The note was not saved') })
      }
    },
    [lineOf, show],
  )

  /** Gives the line whose product it was. */
  const scan = useCallback(
    (code: string) =>
      inTurn(async (): Promise<CountLine | null> => {
        try {
          const lines = client.getQueryData<CountLine[]>(queryKey) ?? []
          const found = await findScanned(lines, code, stocktake.tenant_id)
          if (!found) {
            const description = `No product with barcode "${code}" in this stocktake`
            notify.error('Not Found', { description })
            return null
          }
          const saved = await addToCount(found.line, found.amount, userId)
          show(saved)
          noteCounted(stocktake, found.line, saved, userId)
          // One message, that changes: twenty codes a minute would cover the screen.
          notify.success(`Scanned: ${saved.name}`, {
            id: 'scanned',
            description: `Count: ${saved.counted_qty}`,
          })
          return saved
        } catch (error) {
          notify.error('Save failed', { description: failureText(error) })
          // It may have been counted all the same.
          void client.invalidateQueries({ queryKey })
          return null
        }
      }),
    [client, inTurn, queryKey, show, stocktake, userId],
  )

  /** A field was left. */
  const type = useCallback(
    (id: string, typed: string, unit: string | null) =>
      inTurn(async () => {
        const text = typed.trim()
        if (text === '') return save(id, text, { quantity: null })
        const result = parseCountQuantity(text, unit)
        if (!result.ok) return change(id, { text, count: null, problem: result.error })
        const at = await askWhen()
        if (at === null) return change(id, null)
        const expression = isCountExpression(text) ? text : null
        return save(id, text, { quantity: result.value, expression, at })
      }),
    [askWhen, change, inTurn, save],
  )

  /** What somebody has read from a sheet. Gives the lines that were saved. */
  const saveSheet = useCallback(
    (counts: readonly SheetCount[], at: string) =>
      inTurn(async () => {
        const saved: string[] = []
        for (const { id, text, ...count } of counts) {
          if (await save(id, text, { ...count, at })) saved.push(id)
        }
        return saved
      }),
    [inTurn, save],
  )

  /** Tries again what wasn't saved. False while something still isn't. */
  const saveAll = useCallback(
    () =>
      inTurn(async (): Promise<boolean> => {
        for (const [id, { text, count }] of latest.current) {
          if (count && !(await save(id, text, count))) return false
        }
        const left = latest.current.size
        if (left === 0) return true
        const description = `${counted(left, 'count')} can’t be read. Correct what is marked, or clear it.`
        notify.error('Error', { description })
        return false
      }),
    [inTurn, save],
  )

  return { unsaved, type, note, scan, saveSheet, saveAll, userId }
}

export type Counting = ReturnType<typeof useCounting>
