import { isDatabaseError } from '../../db/database'
import { Refusal } from './define'

/**
 * A request that the database's rules refuse would be refused for ever. As an error of the server it would look
 * like a lost connection, and the till would send it again and again.
 */
export function refusalOf(error: unknown): unknown {
  if (!isDatabaseError(error)) return error
  const { code, message } = error
  if (code === 'TL001') return new Refusal(message, { code: 'OTHER_BRANCH' })
  if (code === 'TL003') return new Refusal(message, { code: 'NOTHING_LEFT' })
  if (code === LOCK_TIMEOUT) return tooBusy()
  const isRuling = /^(22|23|P0001)/.test(code)
  return isRuling ? new Refusal(message, { code: code === '23505' ? '23505' : 'INVALID' }) : error
}

const LOCK_TIMEOUT = '55P03'

export const tooBusy = () => new Refusal('Another till was faster. Please try again.', { code: 'BUSY' })
