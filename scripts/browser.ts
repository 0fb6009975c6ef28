import { execFileSync } from 'node:child_process'
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'
import { pathToFileURL } from 'node:url'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome']

function onPath(name: string): string | undefined {
  return (process.env.PATH ?? '')
    .split(delimiter)
    .map((folder) => join(folder, name))
    .find((file) => {
      try {
        accessSync(file, constants.X_OK)
        return true
      } catch {
        return false
      }
    })
}

/** The browser that the journeys run in: the one that CHROMIUM names, else the system's. */
export function findBrowser(): string {
  const found = process.env.CHROMIUM || NAMES.map(onPath).find(Boolean)
  if (found) return found
  throw new Error(
    'No Chromium found. Install one (Debian: apt-get install chromium) or name its program in CHROMIUM.',
  )
}

/** On a machine of our own it is simply installed. */
function installBrowser(): void {
  execFileSync('apt-get', ['update', '-qq'], { stdio: 'ignore' })
  execFileSync('apt-get', ['install', '-y', '-qq', 'chromium'], { stdio: 'ignore' })
}

// Run before the tests, so that a missing browser is told at once and not after minutes.
if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  try {
    if (process.getuid?.() === 0 && !process.env.CHROMIUM && !NAMES.some(onPath) && onPath('apt-get')) {
      console.log('Installing Chromium for the browser journeys ...')
      installBrowser()
    }
    findBrowser()
  } catch (error) {
    console.error((error as Error).message)
    process.exit(1)
  }
}
