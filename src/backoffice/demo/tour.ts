type Position = 'top' | 'bottom' | 'left' | 'right'

interface TourStep {
  /** The part of the page's frame that it speaks of; a page may lack it. */
  target: string
  title: string
  text: string
  position: Position
}

export const DEMO_TOUR_STEPS: readonly TourStep[] = [
  {
    target: 'demo-banner',
    title: 'Welcome to Your Demo!',
    text: "You're in your Demo company. Everything here is safe to explore — nothing affects your real data.",
    position: 'bottom',
  },
  {
    target: 'demo-sidebar',
    title: 'Explore All Modules',
    text: "Browse POS, Products, Stock, Finance, Kitchen & more. They're all fully loaded with sample data.",
    position: 'right',
  },
  {
    target: 'demo-quick-actions',
    title: 'Try It Out!',
    text: 'Process a sale, add a product, run a stocktake — it all works! Use this as your training ground.',
    position: 'top',
  },
  {
    target: 'demo-toggle',
    title: 'Switch Anytime',
    text: 'Toggle between DEMO and LIVE anytime. Your real company is always one click away.',
    position: 'bottom',
  },
  {
    target: 'demo-admin',
    title: 'Ready to Go Live?',
    text: "When you're ready, head to Admin to start setting up your real business. All demo data stays separate.",
    position: 'right',
  },
]

type Box = Pick<DOMRect, 'top' | 'left' | 'width' | 'height'>

export const CARD_WIDTH = 320
/** What a card may need, so that it never leaves the window. */
const CARD_HEIGHT = 220
const MARGIN = 8

/** Where the card stands beside its target. */
export function placeCard(
  { top, left, width, height }: Box,
  position: Position,
  window: { innerWidth: number; innerHeight: number },
): { top: number; left: number } {
  const centre = left + width / 2 - CARD_WIDTH / 2
  const middle = top + height / 2 - 60
  const wanted = {
    bottom: { top: top + height + 12, left: centre },
    top: { top: top - 180, left: centre },
    right: { top: middle, left: left + width + 12 },
    left: { top: middle, left: left - CARD_WIDTH - 20 },
  }[position]
  const within = (place: number, most: number) => Math.max(MARGIN, Math.min(place, most))
  return {
    top: within(wanted.top, window.innerHeight - CARD_HEIGHT),
    left: within(wanted.left, window.innerWidth - CARD_WIDTH - 20),
  }
}
