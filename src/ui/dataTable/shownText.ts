import { isValidElement, type ReactNode } from 'react'

/** The text inside what a cell draws. A component that makes its text itself has none here. */
export function shownText(node: ReactNode): string {
  if (node === null || node === undefined || typeof node === 'boolean') return ''
  if (typeof node !== 'object') return String(node)
  if (isValidElement<{ children?: ReactNode }>(node)) return shownText(node.props.children)
  return Symbol.iterator in node ? [...node].map(shownText).join('') : ''
}
