import { setImmediate as othersFirst } from 'node:timers/promises'
import { z } from 'zod'
import { type Database, isDatabaseError } from '../db/database'
import type { Caller } from '../identity'
import { type Condition, matches, readFilter } from './filters'
import { type Change, findTables, readableChanges, readableColumns, type Table, watchTable } from './tables'

const changeRequest = z.object({
  event: z.string(),
  schema: z.string().optional(),
  table: z.string().optional(),
  filter: z.string().optional(),
  select: z.array(z.string()).optional(),
})

/** What a client asks for when it joins a channel. */
export type ChangeRequest = z.infer<typeof changeRequest>

export interface Listener {
  caller: Caller
  tell(event: string, payload: Record<string, unknown>): void
}

export interface Subscription {
  id: number
  listener: Listener
  request: ChangeRequest
  tables: { table: Table; conditions: Condition[] }[]
}

/** Only so many rows of a large import are in memory at once. */
const PAGE = 100
/** A server that died leaves its tables watched for this long, and changes older than a minute have been told. */
const HEARD_MINUTES = 3
const RENEW_MS = 60_000

/** Tells committed changes to those who asked for them and may read the row. */
export function changeFeed(db: Database) {
  const subscriptions = new Map<number, Set<Subscription>>()
  const waiting = new Set<string>()
  let lastId = 0
  let listening: Promise<() => Promise<void>> | undefined
  let renewal: NodeJS.Timeout | undefined
  let telling: Promise<void> | undefined
  let isTelling = false
  let isClosed = false

  async function subscribe(listener: Listener, asked: unknown): Promise<Subscription> {
    // All changes are told in one go: a subscription that can't be read would stop them for everybody.
    const { data: request, error } = changeRequest.safeParse(asked)
    if (error) throw new Error(z.prettifyError(error))
    listening ??= listen()
    await listening
    renewal ??= setInterval(() => void renew(), RENEW_MS).unref()

    const tables = await db.transaction(async (sql) => {
      const found = await findTables(sql, request.schema ?? 'public', request.table ?? null)
      if (!found.length) throw new Error('No published table has this name')
      const withConditions = []
      for (const table of found) {
        withConditions.push({ table, conditions: await readFilter(sql, request.filter ?? '', table.columns) })
        if (!table.isWatched) await watchTable(sql, table)
      }
      await sql.query(HEAR, [found.map(({ id }) => id)])
      return withConditions
    })

    lastId += 1
    const subscription = { id: lastId, listener, request, tables }
    for (const { table } of tables) {
      subscriptions.set(table.id, (subscriptions.get(table.id) ?? new Set()).add(subscription))
    }
    return subscription
  }

  function listen(): Promise<() => Promise<void>> {
    const started = db.listen('realtime_changes', (transactionId) => {
      waiting.add(transactionId)
      if (!isTelling) telling = tellWaiting()
    })
    started.catch(() => {
      listening = undefined
    })
    return started
  }

  function unsubscribe(subscription: Subscription): void {
    for (const { table } of subscription.tables) {
      const others = subscriptions.get(table.id)
      others?.delete(subscription)
      if (!others?.size) subscriptions.delete(table.id)
    }
  }

  async function renew(): Promise<void> {
    try {
      await db.query(HEAR, [[...subscriptions.keys()]])
      await db.query(`delete from realtime.changes where changed_at < now() - interval '1 minute'`)
    } catch (error) {
      if (!isClosed) console.error('The tables that live channels follow could not be renewed', error)
    }
  }

  async function tellWaiting(): Promise<void> {
    isTelling = true
    while (waiting.size && !isClosed) {
      const transactions = [...waiting]
      waiting.clear()
      try {
        let page: Change[] = []
        do {
          page = (await db.query<Change>(CHANGES, [transactions, page.at(-1)?.id ?? 0, PAGE])).rows
          await tell(page)
        } while (page.length === PAGE)
      } catch (error) {
        if (!isClosed) console.error('Changes could not be told to live channels', error)
      }
    }
    isTelling = false
  }

  async function tell(changes: Change[]): Promise<void> {
    const wanted = changes.map((change) => ({ change, by: wantedBy(change) }))
    const readable = await readableBy(wanted)
    for (const { change, by } of wanted) {
      const listeners = new Map<Listener, Wanted['by']>()
      for (const each of by) {
        if (change.type !== 'DELETE' && !readable.get(each.caller)?.has(change.id)) continue
        const { listener } = each.subscription
        listeners.set(listener, [...(listeners.get(listener) ?? []), each])
      }
      for (const [listener, theirs] of listeners) {
        for (const payload of payloadsOf(change, theirs)) listener.tell('postgres_changes', payload)
      }
      // Lets the sockets take a large row before the next one is put on top.
      await othersFirst()
    }
  }

  function wantedBy(change: Change): Wanted['by'] {
    return [...(subscriptions.get(change.tableId) ?? [])].flatMap((subscription) => {
      const { request, listener, tables } = subscription
      if (request.event !== '*' && request.event.toUpperCase() !== change.type) return []
      const { table, conditions } = tables.find(({ table }) => table.id === change.tableId)!
      const { caller } = listener
      // Else a filter could find out what a column holds that the caller may not read.
      const readable = readableColumns(table, caller).map(({ name }) => name)
      if (!conditions.every(({ column }) => readable.includes(column))) return []
      if (change.type === 'DELETE' && !conditions.every((condition) => mayAskOfDeleted(table, condition)))
        return []
      // A row that just left what the filter describes must be told too, or it would stay on the list.
      const isMeant = matches(conditions, change.newRow) || matches(conditions, change.oldRow)
      return isMeant ? [{ subscription, table, caller }] : []
    })
  }

  async function readableBy(wanted: Wanted[]): Promise<Map<Caller, Set<number>>> {
    const asked = new Map<string, { callers: Set<Caller>; changes: Map<Table['id'], [Table, Set<Change>]> }>()
    for (const { change, by } of wanted) {
      if (change.type === 'DELETE') continue
      for (const { table, caller } of by) {
        const { iat: _, exp: __, ...claims } = caller.claims
        const who = JSON.stringify([caller.role, claims])
        const { callers, changes } = asked.get(who) ?? { callers: new Set(), changes: new Map() }
        asked.set(who, { callers: callers.add(caller), changes })
        const [, ofTable] = changes.get(table.id) ?? [table, new Set()]
        changes.set(table.id, [table, ofTable.add(change)])
      }
    }
    const readable = new Map<Caller, Set<number>>()
    for (const { callers, changes } of asked.values()) {
      const ids = new Set<number>()
      for (const [table, ofTable] of changes.values()) {
        const [caller] = callers
        const found = db.transaction((sql) => readableChanges(sql, caller!, table, [...ofTable]))
        for (const id of await found.catch(refused)) ids.add(id)
      }
      for (const caller of callers) readable.set(caller, ids)
    }
    return readable
  }

  return {
    subscribe,
    unsubscribe,
    async close() {
      isClosed = true
      clearInterval(renewal)
      await telling
      await (await listening)?.()
    },
  }
}

/**
 * A deleted row is told to whoever follows the table. By filters he could find out what it held, one guess after the
 * other, but for ids: nobody guesses those, and channels follow what belongs to a branch or a company by them.
 */
function mayAskOfDeleted({ hasRowRules, columns }: Table, { column, operator }: Condition): boolean {
  const isId = columns.some(({ name, type, isKey }) => name === column && (isKey || type === 'uuid'))
  return !hasRowRules || (isId && (operator === 'eq' || operator === 'in'))
}

interface Wanted {
  change: Change
  /** With the caller as he was when the rows were checked: a channel's token is renewed at any time. */
  by: { subscription: Subscription; table: Table; caller: Caller }[]
}

const HEAR = `insert into realtime.heard (table_id, until)
  select id, now() + interval '${HEARD_MINUTES} minutes' from unnest($1::oid[]) id
  on conflict (table_id) do update set until = excluded.until`

const CHANGES = `select id, table_id::int8 as "tableId", type, new_row as "newRow", old_row as "oldRow",
    to_jsonb(changed_at) as "changedAt"
  from realtime.changes where transaction_id = any($1::text[]) and id > $2 order by id limit $3`

/** Row rules may look into tables that this caller has no rights on; then he may not read the row either. */
function refused(error: unknown): number[] {
  if (!isDatabaseError(error) || error.code !== '42501') console.error('A row rule failed', error)
  return []
}

type Payload = Record<string, unknown>

/** Usually one message for all subscriptions of a channel; one for each that asked for columns of its own. */
function payloadsOf(change: Change, by: Wanted['by']): Payload[] {
  const { table, caller } = by[0]!
  const subscriptions = by.map(({ subscription }) => subscription)
  const whole = subscriptions.filter(({ request }) => !request.select)
  const partial = subscriptions.filter(({ request }) => request.select)
  const messages = partial.map(({ id, request }) => ({ ids: [id], select: request.select }))
  if (whole.length) messages.unshift({ ids: whole.map(({ id }) => id), select: undefined })

  return messages.flatMap(({ ids, select }) => {
    const columns = readableColumns(table, caller).filter(({ name }) => select?.includes(name) ?? true)
    if (!columns.length) return []
    const keys = columns.filter(({ isKey }) => isKey)
    const pick = (row: Change['newRow'], from: typeof columns) =>
      row && Object.fromEntries(from.map(({ name }) => [name, row[name]]))
    // Nobody can say any more who might read a deleted row, so only its key is told.
    const tellsAll = table.tellsOldRow && (change.type === 'UPDATE' || !table.hasRowRules)
    return {
      ids,
      data: {
        schema: table.schema,
        table: table.name,
        commit_timestamp: change.changedAt,
        type: change.type,
        columns: columns.map(({ name, type }) => ({ name, type })),
        record: pick(change.newRow, columns),
        old_record: pick(change.oldRow, tellsAll ? columns : keys),
        errors: null,
      },
    }
  })
}
