import type { Plugin } from 'vite'

/** Loads what the build has put into files of their own. Its name and its beginning are the bundler's. */
const HELPER = '\0vite/preload-helper.js'
const BEGINNING = 'function preload(baseModule, deps, importerUrl) {'

/** What only stands in the helper, which this runs in. */
declare function assetsURL(file: string, importerUrl: string): string

/** Runs in the page, and ends when all these files are on this device. */
async function filesHere(files: string[], importerUrl: string): Promise<void> {
  await Promise.all(files.map((file) => fetch(assetsURL(file, importerUrl), { cache: 'force-cache' })))
}

/**
 * What once failed to load stays missing in Firefox until the page is closed: it remembers the failure of every file, and
 * asks for none of them again. So there they are fetched in a way that may fail before they are imported.
 */
export function lostImports(): Plugin {
  return {
    name: 'lost-imports',
    apply: 'build',
    renderChunk(code, { moduleIds }) {
      if (!moduleIds.includes(HELPER)) return
      if (!code.includes(BEGINNING)) this.error('The bundler loads files in another way than this expects.')
      const first = `${BEGINNING}
        if (deps?.length && !arguments[3] && /firefox/i.test(navigator.userAgent)) {
          return ${filesHere.name}(deps, importerUrl).then(() => preload(baseModule, deps, importerUrl, true));
        }`
      return `${code.replace(BEGINNING, first)}\n${filesHere}`
    },
  }
}
