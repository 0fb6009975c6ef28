import { type ComponentType, lazy } from 'react'

const AGAIN_AFTER_MS = 3000

/**
 * A part of a public page whose files come later. Visitors read on while their line is gone: an error would take the whole
 * page from them, so it is asked for until it has come.
 */
export const onDemand = <Props>(load: () => Promise<{ default: ComponentType<Props> }>) =>
  lazy(() => untilLoaded(load))

async function untilLoaded<Module>(load: () => Promise<Module>): Promise<Module> {
  for (;;) {
    try {
      return await load()
    } catch (error) {
      if (import.meta.env.SSR) throw error
      console.info('Part of the page is still missing:', error)
      await new Promise((again) => setTimeout(again, AGAIN_AFTER_MS))
    }
  }
}
