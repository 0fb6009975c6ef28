import { type ComponentType, lazy } from 'react'

const AGAIN_AFTER_MS = 3000

/**
 * A part of a page whose files come later. The line may be gone by then, and an error would take the whole page from people
 * who can go on without the part: so it is asked for until it has come.
 */
export const onDemand = <Props>(load: () => Promise<{ default: ComponentType<Props> }>) =>
  lazy(() => untilLoaded(load))

export async function untilLoaded<Module>(load: () => Promise<Module>): Promise<Module> {
  for (let isFirst = true; ; isFirst = false) {
    try {
      return await load()
    } catch (error) {
      if (import.meta.env.SSR) throw error
      if (isFirst) console.info('Part of the page is still missing:', error)
      await new Promise((again) => setTimeout(again, AGAIN_AFTER_MS))
    }
  }
}
