import { fileURLToPath } from 'node:url'
import { build, type Rolldown } from 'vite'

/** Builds one module into a script that can be put on any page, its exports in the global `name`. */
export async function bundleForPage(entry: string, name: string, env: Record<string, string> = {}) {
  const source = (path: string) => fileURLToPath(new URL(`../../src/${path}`, import.meta.url))
  const results = (await build({
    configFile: false,
    logLevel: 'error',
    resolve: { alias: { '@': source('') } },
    define: {
      // A library keeps it for whoever builds with it, and pages have none.
      'process.env.NODE_ENV': '"production"',
      ...Object.fromEntries(
        Object.entries(env).map(([key, value]) => [`import.meta.env.${key}`, JSON.stringify(value)]),
      ),
    },
    build: { write: false, lib: { entry: source(entry), formats: ['iife'], name } },
  })) as Rolldown.RolldownOutput[]
  return `${results[0]!.output[0].code};globalThis.${name} = ${name}`
}
