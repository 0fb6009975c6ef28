import { readdirSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'

const alias = { '@': fileURLToPath(new URL('./src', import.meta.url)) }

/**
 * Test files share a few processes, for in each new one the packages and the simulated browser have to get going
 * first. A file that changes the clock, a global or the simulated browser gets a process of its own: packages keep what
 * they found there when they were loaded.
 */
const CHANGES_THE_PROCESS =
  /useFakeTimers|setSystemTime|stubGlobal|stubEnv|newDevice|fake-indexeddb|@vitest-environment|defineProperty|Object\.assign\((window|document|navigator|globalThis)|\b(window|document|navigator|globalThis|prototype|env)(\.\w+)+ = /
const alone = readdirSync('src', { recursive: true, encoding: 'utf8' })
  .map((file) => `src/${file.replaceAll('\\', '/')}`)
  .filter((file) => /\.test\.tsx?$/.test(file) && CHANGES_THE_PROCESS.test(readFileSync(file, 'utf8')))

const page = {
  environment: 'jsdom',
  // A busy machine draws a page many times slower than a till does.
  testTimeout: 60_000,
}

const AT_A_BACKEND = 'src/**/*.backend.test.{ts,tsx}'

export default defineConfig({
  resolve: { alias },
  test: {
    projects: [
      {
        resolve: { alias },
        test: {
          ...page,
          name: 'app',
          include: ['src/**/*.test.{ts,tsx}'],
          exclude: [AT_A_BACKEND, ...alone],
          setupFiles: ['src/testing/afresh.ts', 'src/testing/setup.ts'],
          isolate: false,
          // These remember messages and the state of the line by themselves, so each file gets its own.
          server: { deps: { inline: ['sonner', /@tanstack\/(react-)?query/] } },
        },
      },
      {
        resolve: { alias },
        test: {
          ...page,
          name: 'app alone',
          include: alone,
          exclude: [AT_A_BACKEND],
          setupFiles: ['src/testing/setup.ts'],
        },
      },
      {
        // Everything that talks to a real local backend runs in plain Node.
        resolve: { alias },
        test: {
          name: 'backend',
          environment: 'node',
          include: ['backend/**/*.test.ts', 'drills/**/*.test.ts', AT_A_BACKEND],
          globalSetup: ['backend/prepareTests.ts'],
          setupFiles: ['src/testing/patience.ts'],
          testTimeout: 60_000,
          hookTimeout: 120_000,
        },
      },
    ],
  },
})
