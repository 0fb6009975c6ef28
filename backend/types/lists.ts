import { readdirSync, readFileSync } from 'node:fs'
import { basename, join, relative } from 'node:path'
import { functionFiles } from '../functions/runtime/routes'

const FUNCTIONS = join(import.meta.dirname, '../functions')

/*
 * What names the files of the server functions and of their actions, so that the compiler and the hosted
 * runtime find them. One line for each: git joins what several people add (`.gitattributes`), in whatever order.
 */

export function listFunctions(): string {
  const lines = [...functionFiles(FUNCTIONS)]
    .sort()
    .map(([name, file]) => `  '${name}': typeof import('${importOf(FUNCTIONS, file)}').default\n`)
  return `/* Written by "npm run backend:types". Types only. */\nexport interface ServerFunctions {\n${lines.join('')}}\n`
}

/** The actions of a function that has a file for each, as `define` makes them. */
export function listActions(folder: string, define: string): string {
  const home = join(FUNCTIONS, folder)
  const lines = readdirSync(home, { encoding: 'utf8', recursive: true })
    .map((file) => join(home, file))
    .filter(
      (file) => file.endsWith('.ts') && readFileSync(file, 'utf8').includes(`\nexport default ${define}(`),
    )
    .map(
      (file) => `export { default as ${actionName(basename(file, '.ts'))} } from '${importOf(home, file)}'\n`,
    )
    .sort()
  return `/* Written by "npm run backend:types". */\n${lines.join('')}`
}

const importOf = (folder: string, file: string) =>
  `./${relative(folder, file)
    .replaceAll('\\', '/')
    .replace(/(\/index)?\.ts$/, '')}`

const actionName = (file: string) => file.replace(/[A-Z]|\d+/g, (part) => `_${part.toLowerCase()}`)
