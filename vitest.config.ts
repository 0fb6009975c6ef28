import { readdirSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'

const alias = { '@': fileURLToPath(new URL('./src', import.meta.url)) }

/**
 * Test files share a few processes, for in each new one the packages, the simulated browser and the embedded Postgres
 * have to get going first. A file that changes the clock, a global or the simulated browser gets a process of its own:
 * packages keep what they found there when they were loaded.
 */
const CHANGES_THE_PROCESS =
  /useFakeTimers|setSystemTime|stubGlobal|stubEnv|newDevice|fake-indexeddb|@vitest-environment|defineProperty|Object\.assign\((window|document|navigator|globalThis)|\b(window|document|navigator|globalThis|prototype|env)(\.\w+)+ = /
const alone = ['src', 'backend'].flatMap((folder) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .map((file) => `${folder}/${file.replaceAll('\\', '/')}`)
    .filter((file) => /\.test\.tsx?$/.test(file) && CHANGES_THE_PROCESS.test(readFileSync(file, 'utf8'))),
)

const page = {
  environment: 'jsdom',
  // A busy machine draws a page many times slower than a till does.
  testTimeout: 120_000,
}

/** Everything that talks to a real local backend runs in plain Node. */
const backend = {
  environment: 'node',
  globalSetup: ['backend/prepareTests.ts'],
  setupFiles: ['src/testing/patience.ts'],
  // Who plays many seeds on a busy machine waits for faults, not for slow evenings.
  testTimeout: (process.env.DRILL_SEED ? 30 : 3) * 60_000,
  hookTimeout: 120_000,
}
const TILLS_AT_A_BACKEND = ['src/**/*.backend.test.{ts,tsx}', 'drills/**/*.test.ts']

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
          exclude: [...TILLS_AT_A_BACKEND, ...alone],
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
          include: alone.filter((file) => file.startsWith('src/')),
          exclude: TILLS_AT_A_BACKEND,
          setupFiles: ['src/testing/setup.ts'],
        },
      },
      {
        resolve: { alias },
        test: {
          ...backend,
          name: 'backend',
          include: ['backend/**/*.test.ts'],
          exclude: alone,
          setupFiles: ['src/testing/afresh.ts', ...backend.setupFiles],
          isolate: false,
        },
      },
      {
        resolve: { alias },
        test: {
          ...backend,
          name: 'backend alone',
          include: [...TILLS_AT_A_BACKEND, ...alone.filter((file) => file.startsWith('backend/'))],
        },
      },
    ],
  },
})
