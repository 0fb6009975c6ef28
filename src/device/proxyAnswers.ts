import { ServerFunctionError } from '@/core/serverFunctions'

export const REGISTRATION_REQUIRED = 'Trusted terminal registration required'

/** For requests whose refusal is an answer that the till shows, and no failure of the program. */
export type ProxyAnswer<Reply> =
  | ({ ok: true } & Reply)
  | {
      ok: false
      error: string
      /** Nobody answered: what was asked may have been done all the same. */
      unanswered?: boolean
      /** The backend doesn't know this device as the terminal. */
      isStranger?: boolean
      code?: string
      balance?: number
      creditLimit?: number
    }

export async function answerOf<Reply extends object>(asking: Promise<Reply>): Promise<ProxyAnswer<Reply>> {
  try {
    return { ...(await asking), ok: true }
  } catch (error) {
    if (!(error instanceof ServerFunctionError)) throw error
    const { code, balance, creditLimit } = error.reply as Record<string, never>
    return {
      ok: false,
      error: error.message,
      unanswered: error.kind === 'connection',
      isStranger: error.kind === 'identity',
      code,
      balance,
      creditLimit,
    }
  }
}
