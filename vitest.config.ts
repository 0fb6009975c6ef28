import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'

const alias = { '@': fileURLToPath(new URL('./src', import.meta.url)) }

export default defineConfig({
  resolve: { alias },
  test: {
    projects: [
      {
        resolve: { alias },
        test: {
          name: 'app',
          environment: 'jsdom',
          include: ['src/**/*.test.{ts,tsx}'],
          exclude: ['src/**/*.backend.test.{ts,tsx}'],
          setupFiles: ['src/testing/setup.ts'],
          // A busy machine draws a page many times slower than a till does.
          testTimeout: 60_000,
        },
      },
      {
        // Everything that talks to a real local backend runs in plain Node.
        resolve: { alias },
        test: {
          name: 'backend',
          environment: 'node',
          include: ['backend/**/*.test.ts', 'drills/**/*.test.ts', 'src/**/*.backend.test.{ts,tsx}'],
          globalSetup: ['backend/prepareTests.ts'],
          setupFiles: ['src/testing/patience.ts'],
          testTimeout: 60_000,
          hookTimeout: 120_000,
        },
      },
    ],
  },
})
