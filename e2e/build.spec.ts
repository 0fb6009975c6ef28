/*
 * Searches the scripts of the finished build for a marker text that must not be in them, so the
 * build has to exist beforehand.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { expect, test } from '@playwright/test'

test('the production build holds no stand-in for a shell', () => {
  const assets = fileURLToPath(new URL('../dist/assets/', import.meta.url))
  const scripts = readdirSync(assets).filter((file) => file.endsWith('.js'))
  // Without this, a folder with no scripts would pass.
  expect(scripts).not.toEqual([])
  expect(scripts.filter((file) => readFileSync(assets + file, 'utf8').includes('shellStandIn'))).toEqual([])
})
