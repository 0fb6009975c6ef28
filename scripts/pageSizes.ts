import { gzipSync } from 'node:zlib'
import type { Plugin } from 'vite'
import { alwaysLoaded, closureOf, isOfficePage } from './pageFiles.ts'

/**
 * Compressed, on top of what the back office has loaded when its menu stands. On a slow line of 1 Mbit/s this is a
 * second. Whatever a page shows only after a click (charts, scanners, paper) is imported then and doesn't count.
 */
const LARGEST_PAGE_KB = 120

/** Refuses a build in which opening a page of the back office takes too long. */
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
        const known = alwaysLoaded(chunks, '/dashboard')
        for (const page of [...chunks.values()].filter((chunk) => isOfficePage(this, chunk))) {
          const own = [...closureOf(chunks, page)].filter((chunk) => !known.has(chunk))
          const size = own.reduce((sum, { code }) => sum + gzipSync(code).length, 0) / 1000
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
