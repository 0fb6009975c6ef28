import { randomUUID } from 'node:crypto'
import { type Database, isDatabaseError } from '../db/database'
import { actAs, type Caller } from '../identity'

/** What passes through a channel, each with rules of its own. */
const EXTENSIONS = ['broadcast', 'presence'] as const
type Extension = (typeof EXTENSIONS)[number]

export interface ChannelRights {
  hears: readonly Extension[]
  sends: readonly Extension[]
}

/** Channels that nobody joins as private have no rules. */
export const ALL_RIGHTS: ChannelRights = { hears: EXTENSIONS, sends: EXTENSIONS }

/** Asks the rules of `realtime.messages`: trial messages are written and read as the caller, then undone. */
export function rightsOn(db: Database, caller: Caller, topic: string): Promise<ChannelRights> {
  return db.transaction(async (sql) => {
    await sql.exec('savepoint trial')
    await sql.query(`select set_config('realtime.topic', $1, true)`, [topic])
    const write = (extension: Extension) =>
      sql.query<{ id: string }>(
        'insert into realtime.messages (id, topic, extension, private) values ($1, $2, $3, true)',
        [randomUUID(), topic, extension],
      )
    for (const extension of EXTENSIONS) await write(extension)
    await actAs(sql, caller)
    const { rows } = await sql.query<{ extension: Extension }>(
      'select distinct extension from realtime.messages where topic = $1',
      [topic],
    )
    const sends: Extension[] = []
    for (const extension of EXTENSIONS) {
      await sql.exec('savepoint sending')
      if (await write(extension).then(() => true, refused)) sends.push(extension)
      await sql.exec('rollback to savepoint sending')
    }
    await sql.exec('rollback to savepoint trial')
    return { hears: rows.map(({ extension }) => extension), sends }
  })
}

function refused(error: unknown): false {
  if (isDatabaseError(error) && error.code === '42501') return false
  throw error
}
