/** Installed from the browser, with a window of its own. */
export const runsAsApp = (): boolean =>
  window.matchMedia('(display-mode: standalone)').matches ||
  // Safari on phones has a mark of its own.
  (navigator as { standalone?: boolean }).standalone === true
