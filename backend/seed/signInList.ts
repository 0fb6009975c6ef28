import { TRAINING_TILL } from './demonstration/training'
import { SEEDED_SIGN_INS } from './people'
import { SEEDED_TERMINALS } from './terminals'

/** For the console of a local start: who can sign in, and which tills open with what. */
export function signInList(): string {
  const table = (title: string, rows: string[][]) => {
    const widths = rows[0]!.map((_, column) => Math.max(...rows.map((row) => row[column]!.length)))
    const lines = rows.map(
      (row) => `    ${row.map((cell, column) => cell.padEnd(widths[column]!)).join('  ')}`,
    )
    return [`  ${title}`, ...lines.map((line) => line.trimEnd())].join('\n')
  }
  return [
    table(
      'People',
      SEEDED_SIGN_INS.map(({ email, password, role, code, branch }) => [
        email,
        password,
        role,
        code ? `till code ${code}` : '',
        // A till knows only the codes of its own branch.
        branch?.name ?? '',
      ]),
    ),
    table(
      'Tills',
      [...SEEDED_TERMINALS, TRAINING_TILL].map(({ username, password, kind, branch }) => [
        username,
        password,
        kind,
        branch,
      ]),
    ),
  ].join('\n\n')
}
