import { createHash } from 'node:crypto'

export { at, day, insertRows, pick, type Row, randomFrom } from './generate'

/** The same name has the same id in every build, so that tests and links may name it. */
export function idOf(...name: string[]): string {
  const hex = createHash('sha256').update(name.join('/')).digest('hex')
  return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-4${hex.slice(13, 16)}-8${hex.slice(17, 20)}-${hex.slice(20, 32)}`
}
