/** Names its column as the database does, so that a form shows it at the field. */
export class RefusedValueError extends Error {
  override readonly name = 'RefusedValueError'
  readonly details: string

  constructor(column: string, message: string) {
    super(message)
    this.details = `Key (${column})=()`
  }
}
