/** What is said of a value that isn't there, where nothing names it. */
export const MISSING = 'Fill this in'

/** The same under a field with a name: "Title is required". What its label explains in brackets is left out. */
export function missingText(label: unknown): string {
  const name = typeof label === 'string' ? label.replace(/\s*\(.*\)|[:*]\s*$/g, '').trim() : ''
  return name && !name.endsWith('?') ? `${name} is required` : MISSING
}
