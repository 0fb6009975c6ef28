import type { BrowserContext } from '@playwright/test'
import type { ShellKind } from '../../src/core/shell/standIn'
import { bundleForPage } from './bundle'

/** Opens every page of the context as the Windows shell or the Android app would, on any build. */
export async function openInShell(context: BrowserContext, kind: ShellKind): Promise<void> {
  await context.addInitScript({
    content: await bundleForPage('core/shell/standIn.ts', 'standIn', { VITE_SHELL: kind }),
  })
}
