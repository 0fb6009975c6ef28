import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { functionFiles } from '../functions/runtime/routes'

const FUNCTIONS = join(import.meta.dirname, '../functions')
const ACTIONS = join(FUNCTIONS, 'sync-terminal-data')

/*
 * What names the files of the server functions and of the terminal's actions, so that the compiler and the hosted
 * runtime find them. One line for each: git joins what several people add (`.gitattributes`), in whatever order.
 */

export function listFunctions(): string {
  const lines = [...functionFiles(FUNCTIONS).keys()]
    .sort()
    .map((name) => `  '${name}': typeof import('./${name}').default\n`)
  return `/* Written by "npm run backend:types". Types only. */\nexport interface ServerFunctions {\n${lines.join('')}}\n`
}

export function listActions(): string {
  const lines = readdirSync(ACTIONS)
    .filter((file) => readFileSync(join(ACTIONS, file), 'utf8').includes('\nexport default terminalAction('))
    .sort()
    .map((file) => file.replace('.ts', ''))
    .map((name) => `export { default as ${actionName(name)} } from './${name}'\n`)
  return `/* Written by "npm run backend:types". */\n${lines.join('')}`
}

const actionName = (file: string) => file.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)
