export const CUSTOMER_DISPLAY_SLIDE_INTERVAL_MS = 6000

/** A cashier who removes the last line and scans the next one must not make the screen flicker. */
export const CUSTOMER_DISPLAY_IDLE_DELAY_MS = 1500

export const CUSTOMER_DISPLAY_TAGLINES = [
  'Freshly prepared, beautifully served',
  'Crafted with care — just for you',
  "Order at the counter, we'll bring it over",
  "Ask us about today's specials",
  'Loyalty rewards on every visit',
] as const
