/**
 * What the Windows shell and the Android terminal app put on the page as `tillora`. Every member may be missing:
 * shells in the field are older than the application, and a browser has none.
 */
export interface ShellBridge {
  /**
   * Only a real `true` counts in `isDesktop()`; a merely truthy value does not.
   */
  isDesktop?: boolean
  /** "win32" in the Windows shell, "android" in the Android app. */
  platform?: string
  /**
   * Text of nothing but blanks is treated as no version by `getTerminalShellVersion`.
   */
  shellVersion?: string

  secureStore?: SecureStore
  /** Prints raw bytes, given as base64 text: on a Windows printer by its name, on Android on a "tcp:", "bt:" or "usb:" target. */
  printRaw?: (printer: string, base64: string, options?: PrintOptions) => Promise<ShellReply | undefined>
  /**
   * The list counts only together with a truthy `ok`; without it `listSystemPrinters` in
   * printBridge.ts gives an empty one.
   */
  listSystemPrinters?: () => Promise<(ShellReply & { printers?: SystemPrinter[] }) | undefined>
  onOnlineChange?: Subscribe<{ online: boolean }>
  setSaleInProgress?: (inProgress: boolean) => Promise<unknown>

  journal?: {
    append?: (entry: JournalEntry) => Promise<unknown>
    info?: () => Promise<JournalInfo | undefined>
  }
  setPendingSync?: (count: number) => Promise<unknown>
  /**
   * `getDesktopOnlineStatus` turns a missing member or a failure into null, so "not known" stays
   * apart from false.
   */
  getNetOnline?: () => Promise<boolean>
  getDesktopDiagnostics?: () => Promise<DesktopDiagnostics | undefined>
  getUpdateState?: () => Promise<Partial<DesktopUpdateState> | undefined>
  readUpdateLog?: (lines: number) => Promise<string | undefined>
  openUpdateLogs?: () => Promise<unknown>
  onShowToast?: Subscribe<ShellToast>
  onUpdateAvailable?: Subscribe<Partial<DesktopUpdateState>>
  onUpdateProgress?: Subscribe<Partial<DesktopUpdateState>>
  onUpdateState?: Subscribe<Partial<DesktopUpdateState>>
  installUpdate?: () => Promise<ShellReply | undefined>
  checkForUpdate?: () => Promise<unknown>
  updater?: { checkNow?: () => Promise<unknown> }
  minimizeCurrentWindow?: () => Promise<unknown>
  exitApp?: () => Promise<unknown>
  openDevTools?: () => Promise<unknown>
  /** A size of 0 is the picture as it is. */
  cacheImages?: (
    urls: string[],
    sizes: number[],
    force?: boolean,
  ) => Promise<{ cached?: number; failed?: number } | undefined>
  openImageCache?: () => Promise<unknown>
  syncLog?: { read?: (lines: number) => Promise<string | undefined>; open?: () => Promise<unknown> }

  permissions?: {
    requestPrinter?: () => Promise<unknown>
    summary?: () => Promise<PermissionSummary | undefined>
  }
  /**
   * An empty answer makes `getAndroidDeviceId` fall back to the id it has stored.
   */
  getDeviceId?: () => Promise<string | undefined>
  getNetworkSummary?: () => Promise<{ online: boolean; type?: string } | undefined>
  keepAwake?: (on: boolean) => Promise<unknown>
  onShellResume?: Subscribe<void>
  customerDisplay?: CustomerDisplayBridge
}

/**
 * The result is `unknown`, so no caller can rely on it to unsubscribe. Subscribe once for the life
 * of the page, as desktopBridge.ts does, and pass the payload on from there.
 */
export type Subscribe<Payload> = (listener: (payload: Payload) => void) => unknown

export interface ShellReply {
  /**
   * Missing counts as failure: `nativePrintRaw` throws unless this is truthy, with `error` as its
   * message if there is one.
   */
  ok?: boolean
  error?: string
}

export interface SecureStore {
  get?: () => Promise<Record<string, string> | undefined>
  set?: (values: Record<string, string>) => Promise<ShellReply | undefined>
  clear?: (keys: string[]) => Promise<unknown>
  health?: () => Promise<{ encrypted?: boolean; healthy?: boolean; available?: boolean } | undefined>
}

export interface PrintOptions {
  timeoutMs?: number
}

export interface SystemPrinter {
  name: string
  displayName: string
  isDefault?: boolean
  /** Android only. */
  transport?: string
  hasPermission?: boolean
}

export interface ShellToast {
  type?: string
  title?: string
  description?: string
}

export interface PermissionSummary {
  bluetooth?: boolean
  camera?: boolean
  notifications?: boolean
}

export interface JournalEntry {
  kind: string
  /**
   * Lets an entry carry further fields of its own; only `kind` is required.
   */
  [field: string]: unknown
}

export interface JournalInfo {
  dir?: string
  userData?: string
  appVersion?: string
  electronAppVersion?: string
  platform?: string
}

/**
 * The bridge hands this over as a `Partial`, so a reader has to expect each field to be absent,
 * besides the null that some of them allow.
 */
export interface DesktopUpdateState {
  available: boolean
  downloaded: boolean
  downloading: boolean
  installing: boolean
  phase: string
  statusText: string
  version: string | null
  releaseNotes: string | null
  error: string | null
  /** In per cent. */
  progress: number
  downloadedBytes: number
  totalBytes: number
  updatePath: string | null
  stepIndex?: number
  totalSteps?: number
}

export interface DesktopDiagnostics {
  shellVersion?: string
  appVersion?: string
  electronAppVersion?: string
  packaged?: boolean
  platform?: string
  arch?: string
  online?: boolean
  qzTrayInstalled?: boolean
  pendingSyncCount?: number
  installDir?: string
  execPath?: string
  userData?: string
  journalDir?: string
  downloadsDir?: string
  imageCacheDir?: string
  update?: {
    logFile?: string
    updatesDir?: string
    manifestUrl?: string
    updateState?: Partial<DesktopUpdateState>
  }
}

/**
 * Its members are required, unlike those of `ShellBridge`: whoever finds `customerDisplay` may
 * call all four without asking for each.
 */
export interface CustomerDisplayBridge {
  list: () => Promise<CustomerScreen[]>
  status: () => Promise<CustomerDisplayStatus | undefined>
  open: (address: string, screenId: number, terminalId: string) => Promise<CustomerDisplayReply>
  close: () => Promise<CustomerDisplayReply>
}

export interface CustomerScreen {
  id: number
  name: string
  width: number
  height: number
  presentation: boolean
}

export interface CustomerDisplayStatus {
  displayId?: number
  active?: boolean
  enabled?: boolean
  displayName?: string
  error?: string
}

export interface CustomerDisplayReply {
  ok: boolean
  /**
   * The explanation stands in `message` here, not in `error` as in `ShellReply`.
   */
  message?: string
}

declare global {
  interface Window {
    /**
     * Optional, so that the compiler makes callers deal with a plain browser.
     */
    tillora?: ShellBridge
  }
}

export function getShellBridge(): ShellBridge | undefined {
  // Naming an undeclared `window` would throw outside a browser, while `typeof` does not. The
  // bridge is looked up at each call and not kept, but desktopBridge.ts subscribes and platform.ts
  // sets `isShellRuntime` while loading, so for those it must be on the page before the modules
  // run.
  return typeof window === 'undefined' ? undefined : window.tillora
}
