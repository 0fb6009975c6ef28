import type { Replayer } from 'rrweb'

export type PageEvent = Exclude<Parameters<Replayer['addEvent']>[0], string>

/** Below this nobody reads the text of a till. The rest of a large page is scrolled to. */
const SMALLEST_SCALE = 0.5
/** An event that came after its time would overtake those that still wait for theirs. */
const AHEAD_MS = 60

export interface MirrorPlayer {
  add: (events: readonly PageEvent[]) => void
  setInteractive: (isOn: boolean) => void
  close: () => void
}

/**
 * Shows the copy of a device's page as it changes. It comes from somebody else's machine, so none of its code may run here.
 * `onPage` gets each new document: a page that is sent anew has lost its listeners.
 */
export async function playMirror(
  stage: HTMLElement,
  width: number,
  onPage: (page: Document) => void,
): Promise<MirrorPlayer> {
  const height = Math.round(width * 0.6)
  const { Replayer } = await import('@/core/support/pagePlayer')
  const frame = stage.appendChild(document.createElement('div'))
  const player = new Replayer([], {
    root: frame,
    liveMode: true,
    speed: 1,
    skipInactive: false,
    // It would take the keyboard from the agent, wherever he types.
    triggerFocus: false,
    // Both are for recordings that are stopped and searched: a live page would stand still.
    useVirtualDom: false,
    pauseAnimation: false,
    mouseTail: false,
    // Lists and dialogs keep the wheel to themselves, and the agent would not get to the lower half of a tall page.
    insertStyleRules: ['* { overscroll-behavior: auto !important }'],
    showWarning: false,
  })
  player.on('resize', (size) => {
    const page = size as { width: number; height: number }
    const scale = Math.max(SMALLEST_SCALE, Math.min(1, width / page.width, height / page.height))
    Object.assign(frame.style, { width: `${page.width * scale}px`, height: `${page.height * scale}px` })
    Object.assign(player.wrapper.style, { transform: `scale(${scale})`, transformOrigin: '0 0' })
  })

  player.on('fullsnapshot-rebuilded', () => onPage(player.iframe.contentDocument!))

  // What has arrived is shown at once, in its order. The device's clock has no say in it: it may be wrong, or be set right.
  let latest = 0
  player.startLive(performance.now())
  return {
    add(events) {
      latest = Math.max(latest, performance.now() + AHEAD_MS)
      for (const event of events) player.addEvent({ ...event, timestamp: latest })
    },
    setInteractive: (isOn) => (isOn ? player.enableInteract() : player.disableInteract()),
    close() {
      player.destroy()
      frame.remove()
    },
  }
}
