import { readdirSync } from 'node:fs'

/*
 * On the disks of macOS and Windows `Orders.tsx` answers to an import of `orders`. So no two files that are imported by name
 * alone may differ only by the case of a letter.
 */

const IMPORTED = /\.(tsx?|mts|mjs|jsx?|json)$/

const known = new Map<string, string>()
for (const folder of ['src', 'backend', 'scripts', 'e2e', 'drills', 'bench'])
  for (const path of readdirSync(folder, { encoding: 'utf8', recursive: true })) {
    if (!IMPORTED.test(path)) continue
    const file = `${folder}/${path}`
    const name = file.replace(IMPORTED, '').toLowerCase()
    const other = known.get(name)
    if (other && other.replace(IMPORTED, '') !== file.replace(IMPORTED, '')) {
      console.error(
        `${other} and ${file} are one name on macOS and Windows: call one of them by what it does.`,
      )
      process.exitCode = 1
    }
    known.set(name, file)
  }
