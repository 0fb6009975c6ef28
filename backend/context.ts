import type { Database } from './db/database'
import type { Caller } from './identity'

/** What every part of the backend is handed at the start. */
export interface BackendContext {
  db: Database
  /** Answers who sent the request; throws an `HttpError` 401 for a token that is forged or expired. */
  callerOf(request: Request): Promise<Caller>
  /** Signs a token that `callerOf` accepts. */
  signToken(claims: Record<string, unknown>, secondsToLive: number): Promise<string>
  /** The folder for uploaded files; null keeps them in memory. */
  filesDir: string | null
  /** The address that clients reach, without a slash at the end. */
  publicUrl(): string
  /** Every other setting of the deployment, by the name of its environment variable. */
  setting(name: string): string | undefined
}

/** A refusal with the status and the body that the client library expects. */
export class HttpError extends Error {
  constructor(
    readonly status: number,
    readonly body: Record<string, unknown>,
  ) {
    super(String(body.message ?? body.msg ?? body.error ?? `HTTP ${status}`))
  }
}

/** The client went away while it was sending: nobody is left to answer, and nothing here is at fault. */
export function isBrokenOff(error: unknown): boolean {
  return (
    error instanceof Error && 'code' in error && error.code === 'ECONNRESET' && error.message === 'aborted'
  )
}
