import { getShellBridge } from './bridge'

export function isDesktop(): boolean {
  return getShellBridge()?.isDesktop === true
}

/** The Windows shell: the only desktop that can print on the system's own printers. */
export function isElectronDesktop(): boolean {
  return isDesktop() && getShellBridge()?.platform === 'win32'
}

export function isAndroidTerminal(): boolean {
  return String(getShellBridge()?.platform).toLowerCase() === 'android'
}

/** An iPad calls itself a Mac, but no Mac is touched. */
export function isAppleTouchDevice(): boolean {
  const { userAgent, maxTouchPoints } = navigator
  return /iPad|iPhone|iPod/.test(userAgent) || (/Macintosh/.test(userAgent) && maxTouchPoints > 1)
}

/** Safari's engine. On an iPad or iPhone every browser has it. */
export function isWebKit(): boolean {
  const { userAgent } = navigator
  return /AppleWebKit.*Safari\//.test(userAgent) && !/Chrom|Edg\//.test(userAgent)
}

export function isInstalledTerminal(): boolean {
  return isDesktop() || isAndroidTerminal()
}

/**
 * Pages that are not served from the site's own address keep their route after the "#". Decided once: a router
 * can't change its kind while it runs.
 */
export const isShellRuntime: boolean =
  typeof window !== 'undefined' && (window.location.protocol === 'file:' || isInstalledTerminal())

export function getTerminalPlatformLabel(): string {
  if (isAndroidTerminal()) return 'Android terminal'
  return isDesktop() ? 'Windows terminal' : 'Web browser'
}

export function getTerminalShellVersion(): string | null {
  const version = getShellBridge()?.shellVersion
  return (typeof version === 'string' && version.trim()) || null
}

/** Printers are assigned by kind of client: "desktop" prints natively, "web" through the browser. */
export type ClientKind = 'desktop' | 'web'

export function getClientKind(): ClientKind {
  return isInstalledTerminal() ? 'desktop' : 'web'
}
