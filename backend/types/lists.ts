import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { functionFiles } from '../functions/runtime/routes'

const FUNCTIONS = join(import.meta.dirname, '../functions')

/*
 * What names the files of the server functions and of their actions, so that the compiler and the hosted
 * runtime find them. One line for each: git joins what several people add (`.gitattributes`), in whatever order.
 */

export function listFunctions(): string {
  const lines = [...functionFiles(FUNCTIONS).keys()]
    .sort()
    .map((name) => `  '${name}': typeof import('./${name}').default\n`)
  return `/* Written by "npm run backend:types". Types only. */\nexport interface ServerFunctions {\n${lines.join('')}}\n`
}

/** The actions of a function that has a file for each, as `define` makes them. */
export function listActions(folder: string, define: string): string {
  const lines = readdirSync(join(FUNCTIONS, folder))
    .filter((file) =>
      readFileSync(join(FUNCTIONS, folder, file), 'utf8').includes(`\nexport default ${define}(`),
    )
    .sort()
    .map((file) => file.replace('.ts', ''))
    .map((name) => `export { default as ${actionName(name)} } from './${name}'\n`)
  return `/* Written by "npm run backend:types". */\n${lines.join('')}`
}

const actionName = (file: string) => file.replace(/[A-Z]|\d+/g, (part) => `_${part.toLowerCase()}`)
