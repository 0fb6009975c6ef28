import { HttpError } from '../context'

/** The client library reads the cause from `error_code` and the text from `msg`. */
export function authError(
  status: number,
  code: string,
  message: string,
  more: Record<string, unknown> = {},
): HttpError {
  return new HttpError(status, { code: status, error_code: code, msg: message, ...more })
}
