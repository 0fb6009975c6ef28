import { gzipSync } from 'node:zlib'
import type { Plugin, Rolldown } from 'vite'
import { alwaysLoaded, closureOf, isOfficePage, loadedBySignIn } from './pageFiles.ts'

/**
 * Compressed, on top of what the back office has loaded when its menu stands. On a slow line of 1 Mbit/s this is a
 * second. Whatever a page shows only after a click (charts, scanners, paper) is imported then and doesn't count.
 */
const LARGEST_PAGE_KB = 120

/** Compressed. One icon that lands in another page's files has cost everybody 240 more. */
const SIGN_IN_KB = 260

const kbOf = (files: Iterable<Rolldown.OutputChunk>) =>
  [...files].reduce((sum, { code }) => sum + gzipSync(code).length, 0) / 1000

/** Refuses a build in which the sign-in or a page of the back office takes too long to open. */
export function pageSizes(): Plugin {
  return {
    name: 'page-sizes',
    apply: 'build',
    generateBundle: {
      order: 'post',
      handler(_options, bundle) {
        const chunks = new Map(
          Object.values(bundle).flatMap((file) =>
            file.type === 'chunk' ? [[file.fileName, file] as const] : [],
          ),
        )
        const signIn = kbOf(loadedBySignIn(chunks))
        if (signIn > SIGN_IN_KB) {
          this.error(`The sign-in page loads ${Math.round(signIn)} kB of scripts; it may load ${SIGN_IN_KB}`)
        }
        const known = alwaysLoaded(chunks, '/dashboard')
        for (const page of [...chunks.values()].filter((chunk) => isOfficePage(this, chunk))) {
          const own = [...closureOf(chunks, page)].filter((chunk) => !known.has(chunk))
          const size = kbOf(own)
          if (size > LARGEST_PAGE_KB) {
            this.error(
              `${page.facadeModuleId} loads ${Math.round(size)} kB; a page may load ${LARGEST_PAGE_KB}`,
            )
          }
        }
      },
    },
  }
}
