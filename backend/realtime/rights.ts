import { randomUUID } from 'node:crypto'
import { type Database, isDatabaseError } from '../db/database'
import { actAs, type Caller } from '../identity'

export interface ChannelRights {
  mayHear: boolean
  maySend: boolean
}

/** Asks the rules of `realtime.messages`: a trial message is written and read as the caller, then undone. */
export function rightsOn(db: Database, caller: Caller, topic: string): Promise<ChannelRights> {
  return db.transaction(async (sql) => {
    await sql.exec('savepoint trial')
    await sql.query(`select set_config('realtime.topic', $1, true)`, [topic])
    const id = randomUUID()
    const message = `insert into realtime.messages (id, topic, extension, private) values ($1, $2, 'broadcast', true)`
    await sql.query(message, [id, topic])
    await actAs(sql, caller)
    const { rows } = await sql.query('select id from realtime.messages where id = $1', [id])
    const maySend = await sql.query(message, [randomUUID(), topic]).then(() => true, refused)
    await sql.exec('rollback to savepoint trial')
    return { mayHear: rows.length > 0, maySend }
  })
}

function refused(error: unknown): false {
  if (isDatabaseError(error) && error.code === '42501') return false
  throw error
}
