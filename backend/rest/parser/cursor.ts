import { unreadable } from '../errors'

/** Walks through one value of the query string. */
export class Cursor {
  private at = 0

  constructor(
    private readonly text: string,
    /** What is being read, for the message: `select parameter`, `filter`, ... */
    private readonly what: string,
  ) {}

  get done(): boolean {
    return this.at >= this.text.length
  }

  sees(expected: string): boolean {
    return this.text.startsWith(expected, this.at)
  }

  take(expected: string): boolean {
    const found = this.sees(expected)
    if (found) this.at += expected.length
    return found
  }

  /** Takes what a sticky pattern matches here. */
  match(pattern: RegExp): RegExpExecArray | null {
    pattern.lastIndex = this.at
    const found = pattern.exec(this.text)
    if (found) this.at += found[0].length
    return found
  }

  expect(expected: string): void {
    if (!this.take(expected)) this.fail(`"${expected}"`)
  }

  /** Text in double quotes, where a backslash protects the next character. */
  quoted(): string | null {
    const found = this.match(/"([^"\\]*(?:\\.[^"\\]*)*)"/sy)
    return found && found[1]!.replace(/\\(.)/gs, '$1')
  }

  /** A quoted text that fills its whole place in a list; otherwise the quotes are part of the value. */
  quotedItem(): string | null {
    const start = this.at
    const text = this.quoted()
    if (text !== null && (this.done || this.sees(',') || this.sees(')'))) return text
    this.at = start
    return null
  }

  /** The name of a column, a table or an alias. Only the catalogue decides whether it means anything. */
  name(): string {
    const name = this.quoted() ?? this.match(/(?:[^",.():!*>-]|-(?!>))+/y)?.[0].trim()
    return name || this.fail('a name')
  }

  /** From `{` to the brace that closes it. */
  braces(): string | null {
    if (!this.sees('{')) return null
    const start = this.at
    let depth = 0
    while (!this.done) {
      if (this.quoted() !== null) continue
      const char = this.text[this.at++]
      if (char === '{') depth++
      if (char === '}' && --depth === 0) return this.text.slice(start, this.at)
    }
    this.at = start
    return null
  }

  end(): void {
    if (!this.done) this.fail('the end')
  }

  fail(expected: string): never {
    const found = this.done ? 'unexpected end of input' : `unexpected ${JSON.stringify(this.text[this.at])}`
    const shown = this.text.length > 200 ? `${this.text.slice(0, 200)}...` : this.text
    throw unreadable(
      `"failed to parse ${this.what} (${shown})" (line 1, column ${this.at + 1})`,
      `${found} expecting ${expected}`,
    )
  }
}

/**
 * Postgres walks nested expressions by recursion, and the embedded one doesn't survive an overflow of its
 * stack. Requests of people nest a handful of levels.
 */
export const MAX_DEPTH = 50
