/*
 * Finds the server functions on disk and puts each behind an HTTP route. The folder is searched
 * once, when the routes are built, which gives a map from name to file. A request only looks its
 * name up in that map: an absent one gets a 404, and for a known one the module is imported and
 * its definition handed to `runFunction`.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { Hono } from 'hono'
import { addressOf } from '../../address'
import type { BackendContext } from '../../context'
import type { ServerFunction } from './define'
import { runFunction } from './run'

const FUNCTIONS_DIR = join(import.meta.dirname, '..')

const FUNCTION = /^export default serverFunction\(/m

/**
 * One file of any room for each function, or a folder whose `index.ts` is one. Names come from here, never from a request's
 * path.
 */
export function functionFiles(folder: string): Map<string, string> {
  const files = new Map<string, string>()
  for (const entry of readdirSync(folder, { withFileTypes: true, recursive: true })) {
    const file = join(entry.parentPath, entry.name)
    // `refusalOf.ts` and `runtime.test.ts` give no name, since a capital letter or a second dot
    // doesn't fit the pattern.
    const name =
      entry.name === 'index.ts' ? basename(entry.parentPath) : /^([a-z0-9-]+)\.ts$/.exec(entry.name)?.[1]
    if (name && FUNCTION.test(readFileSync(file, 'utf8'))) files.set(name, file)
  }
  return files
}

/** The server functions, under `/functions/v1/<name>`. */
export function functionRoutes(context: BackendContext, folder = FUNCTIONS_DIR): Hono {
  const files = functionFiles(folder)
  const app = new Hono()

  app.all('/:name/*', async (c) => {
    const name = c.req.param('name')
    const file = files.get(name)
    if (!file) return c.json({ code: 'NOT_FOUND', message: 'Requested function was not found' }, 404)
    const { default: definition } = (await import(pathToFileURL(file).href)) as { default: ServerFunction }
    // In "/functions/v1/who-am-i/orders/7" the slash before the name is at 13, so the slice begins
    // at 13 + 8 + 1 = 22 and leaves "/orders/7".
    const { pathname } = new URL(c.req.url)
    return runFunction(context, definition, {
      request: c.req.raw,
      path: pathname.slice(pathname.indexOf(`/${name}`) + name.length + 1),
      address: addressOf(c),
    })
  })

  return app
}
