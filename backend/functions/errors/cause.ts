interface Report {
  error_type: string
  error_message: string
  stack_trace?: string | null
  /** The address that was asked, for a request that failed: it has no stack. */
  address?: unknown
  status?: unknown
}

/** A word that holds a digit: an id, a number, an amount or a time. */
const VARYING_WORD = /[\p{L}\p{N}_-]*\p{N}[\p{L}\p{N}_.:-]*/gu
const PLACE_IN_CODE = /([^\s()@]*:\d+:\d+)\)?\s*$/m
const ORIGIN = /^[a-z][a-z\d+.-]*:\/\/[^/]*/i

const withoutIds = (text: string) => text.replace(VARYING_WORD, '#')

/** The same text for the same fault, whichever device, order or person met it. */
export function causeOf({ error_type, error_message, stack_trace, address, status }: Report): string {
  const [path = ''] = String(address ?? '')
    .replace(ORIGIN, '')
    .split(/[?#]/)
  const place = stack_trace?.match(PLACE_IN_CODE)?.[1]?.replace(ORIGIN, '')
  return [error_type, withoutIds(error_message), place ?? `${status ?? ''} ${withoutIds(path)}`].join('\n')
}
