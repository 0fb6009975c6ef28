interface Report {
  error_type: string
  error_message: string
  stack_trace?: string | null
  /** The address that was asked, for a request that failed: it has no stack. */
  address?: unknown
  status?: unknown
}

const ORIGIN = /^[a-z][a-z\d+.-]*:\/\/[^/]*/i
/** Anyone may report, also a line without end. */
const PLACE_CHARACTERS = 500

/** A word that holds a digit is an id, a number, an amount or a time. */
const withoutIds = (text: string) =>
  text
    .replace(/[\p{L}\p{N}_-]+/gu, (word) => (/\p{N}/u.test(word) ? '#' : word))
    .replace(/#(?:[.:,]#)+/g, '#')

/** The first file, line and column of a stack, whichever way a browser writes them. */
function placeIn(stack: string): string | undefined {
  const line = stack
    .split('\n')
    .map((line) => line.trim().slice(-PLACE_CHARACTERS))
    .find((line) => /:\d+:\d+\)?$/.test(line))
  return line
    ?.split(/[\s()@]/)
    .findLast(Boolean)
    ?.replace(ORIGIN, '')
}

/** The same text for the same fault, whichever device, order or person met it. */
export function causeOf({ error_type, error_message, stack_trace, address, status }: Report): string {
  const [path = ''] = String(address ?? '')
    .replace(ORIGIN, '')
    .split(/[?#]/)
  const place = placeIn(stack_trace ?? '') ?? `${status ?? ''} ${withoutIds(path)}`
  return [error_type, withoutIds(error_message), place].join('\n')
}
