/*
 * Builds a pretend shell out of closures over a few variables, and on loading puts one on the
 * window if the address or the setting asks for it. The bridge is what the application calls:
 * nearly every member notes the call in the controls and then answers from the state held here.
 * The controls are the other side, through which a test or developer raises notifications or makes
 * things fail. Secure values lie in localStorage and so outlast a reload, while call lists,
 * listeners and update state begin afresh. The desktop kind also runs the updater, which reads the
 * same secure store.
 */
import type { DesktopUpdateState, ShellBridge, ShellReply } from './bridge'
import { createUpdater, installedVersion, showWarning } from './standInUpdater'

/**
 * A shell to develop and test against: it answers everything that the application asks of the Windows shell or the
 * Android terminal app. `?shell=desktop` or `?shell=android` in the address chooses it, or the setting VITE_SHELL.
 * It stands outside the application and imports nothing of it, as a real shell does; no production build has it.
 */
export type ShellKind = 'desktop' | 'android'

/**
 * The bridge reads these fields at the moment of each call, so a change made after createShell
 * works from the next call on.
 */
export interface ShellControls {
  /** Everything that was asked of the shell, in order. */
  calls: { member: string; args: unknown[] }[]
  /** Sends the application a notification: `raise('onUpdateAvailable', { version: '1.0.160' })`. */
  raise: (notification: string, payload?: unknown) => void
  /**
   * A text in error makes set refuse, while get and clear go on working. The two flags change only
   * what health answers.
   */
  secureStore: { encrypted: boolean; healthy: boolean; error: string | null }
  /** While it has a text, every print fails with it. */
  printError: string | null
  /** Has the Windows shell look for an ordered update now. */
  lookForUpdate: () => Promise<void>
}

declare global {
  interface Window {
    shellStandIn?: ShellControls
  }
}

const LOOK_EVERY_MS = 60_000
const SECURE_STORE_KEY = 'shellStandIn.secureStore'

/**
 * Members common to both kinds are joined with those of the chosen kind. Each call has its own
 * listeners and controls; only the secure store is common to them.
 */
export function createShell(kind: ShellKind): { bridge: ShellBridge; controls: ShellControls } {
  const listeners = new Map<string, ((payload: never) => void)[]>()
  const controls: ShellControls = {
    calls: [],
    // Runs the listeners at once, in the order they were registered, and does nothing for a
    // notification without any. The casts are needed because one map holds listeners of different
    // payloads.
    raise: (notification, payload) => {
      for (const listener of listeners.get(notification) ?? []) listener(payload as never)
    },
    secureStore: { encrypted: true, healthy: true, error: null },
    printError: null,
    // Stays empty on Android. For desktop, desktopMembers puts the updater's look here before
    // createShell returns.
    lookForUpdate: async () => {},
  }

  // Stores a new array instead of extending the old one, so a listener added during a raise first
  // hears the next one. Nothing is returned to unsubscribe with.
  const on = (notification: string) => (listener: (payload: never) => void) => {
    listeners.set(notification, [...(listeners.get(notification) ?? []), listener])
  }

  // Wraps an answer as a bridge member. The call is noted synchronously and before the answer is
  // made, so refused calls are listed too and a test can look without waiting. Being async, it
  // turns a throw into a rejection.
  const answers =
    <Args extends unknown[], Answer>(member: string, answer: (...args: Args) => Answer) =>
    async (...args: Args): Promise<Answer> => {
      controls.calls.push({ member, args })
      return answer(...args)
    }
  // For members whose only effect is to be noted in the calls; they resolve to undefined.
  const does = (member: string) => answers(member, (..._args: unknown[]) => undefined)

  const readSecureStore = (): Record<string, string> =>
    JSON.parse(localStorage.getItem(SECURE_STORE_KEY) ?? '{}')
  const writeSecureStore = (values: Record<string, string>) =>
    localStorage.setItem(SECURE_STORE_KEY, JSON.stringify(values))

  const shared: ShellBridge = {
    secureStore: {
      get: answers('secureStore.get', readSecureStore),
      set: answers('secureStore.set', (values: Record<string, string>): ShellReply => {
        if (controls.secureStore.error) return { ok: false, error: controls.secureStore.error }
        // Merges instead of replacing: with a session and locked credentials stored, setting only
        // the session leaves the locked credentials as they were.
        writeSecureStore({ ...readSecureStore(), ...values })
        return { ok: true }
      }),
      clear: answers('secureStore.clear', (keys: string[]) =>
        writeSecureStore(
          Object.fromEntries(Object.entries(readSecureStore()).filter(([key]) => !keys.includes(key))),
        ),
      ),
      health: answers('secureStore.health', () => {
        const { encrypted, healthy } = controls.secureStore
        return { encrypted, healthy, available: encrypted && healthy }
      }),
    },
    printRaw: answers('printRaw', (printer: string, base64: string): ShellReply => {
      // Checked before the output, so a failed print leaves nothing in the console.
      if (controls.printError) return { ok: false, error: controls.printError }
      console.info(`[shell] ${printer} prints:\n${atob(base64)}`)
      return { ok: true }
    }),
    onOnlineChange: on('onOnlineChange'),
  }

  // Like a real shell, it notices for itself when the network comes and goes.
  for (const event of ['online', 'offline']) {
    window.addEventListener(event, () => controls.raise('onOnlineChange', { online: event === 'online' }))
  }

  // Both functions are hoisted, so they can stand below the return. They use the constants above
  // as soon as they run, so this call must come after those.
  const own = kind === 'desktop' ? desktopMembers() : androidMembers()
  return { bridge: { ...shared, ...own }, controls }

  function desktopMembers(): ShellBridge {
    const journal: unknown[] = []
    // Read once for each shell. After an update the new version shows only when the updater's
    // restart has reloaded the page and a new shell is built.
    const version = installedVersion()
    let pendingSyncCount = 0
    let isSelling = false
    let update: Partial<DesktopUpdateState> = { phase: 'idle', statusText: 'Idle' }
    // Finds an update on every check, already downloaded, which is what lets installUpdate go
    // ahead afterwards.
    const findUpdate = () => {
      update = { available: true, downloaded: true, phase: 'ready', progress: 100, version: '1.0.160' }
      controls.raise('onUpdateAvailable', update)
    }
    controls.lookForUpdate = createUpdater({
      readStore: readSecureStore,
      // Passed as a function so that the updater sees a sale that begins or ends while it waits;
      // the plain value would stay false.
      isSelling: () => isSelling,
      // The updater sends only what changed, so it is laid over the last state: an error report
      // keeps the version that was being installed.
      raise: (state) => {
        update = { ...update, ...state }
        controls.raise('onUpdateState', update)
      },
      restart: () => window.location.reload(),
      warn: showWarning,
    }).look
    // Asked for 1 line of the update log it gives 'No update found'. Zero, or more lines than
    // there are, gives the whole log.
    const lastLines = (log: string[]) => (lines: number) => log.slice(-lines).join('\n')

    return {
      isDesktop: true,
      platform: 'win32',
      shellVersion: version,
      journal: {
        append: answers('journal.append', (entry) => {
          journal.push(entry)
        }),
        info: answers('journal.info', () => ({
          dir: 'C:\\Tillora\\journal',
          userData: 'C:\\Tillora',
          appVersion: version,
          platform: 'win32',
        })),
      },
      setPendingSync: answers('setPendingSync', (count: number) => {
        pendingSyncCount = count
      }),
      setSaleInProgress: answers('setSaleInProgress', (inProgress: boolean) => {
        isSelling = inProgress
      }),
      getNetOnline: answers('getNetOnline', () => navigator.onLine),
      getDesktopDiagnostics: answers('getDesktopDiagnostics', () => ({
        shellVersion: version,
        appVersion: version,
        packaged: false,
        platform: 'win32',
        arch: 'x64',
        online: navigator.onLine,
        qzTrayInstalled: false,
        pendingSyncCount,
        journalDir: 'C:\\Tillora\\journal',
        imageCacheDir: 'C:\\Tillora\\images',
        update: { logFile: 'C:\\Tillora\\update.log', updateState: update },
      })),
      getUpdateState: answers('getUpdateState', () => update),
      readUpdateLog: answers('readUpdateLog', lastLines(['Updater started', 'No update found'])),
      openUpdateLogs: does('openUpdateLogs'),
      onShowToast: on('onShowToast'),
      onUpdateAvailable: on('onUpdateAvailable'),
      onUpdateProgress: on('onUpdateProgress'),
      onUpdateState: on('onUpdateState'),
      installUpdate: answers('installUpdate', (): ShellReply => {
        // The state starts as idle without a download, so installing is refused until a check has
        // found an update.
        if (!update.downloaded) return { ok: false, error: 'No update has been downloaded' }
        update = { ...update, installing: true, phase: 'installing', statusText: 'Installing' }
        controls.raise('onUpdateState', update)
        return { ok: true }
      }),
      checkForUpdate: answers('checkForUpdate', findUpdate),
      updater: { checkNow: answers('updater.checkNow', findUpdate) },
      minimizeCurrentWindow: does('minimizeCurrentWindow'),
      exitApp: does('exitApp'),
      openDevTools: does('openDevTools'),
      cacheImages: answers('cacheImages', (urls: string[]) => ({ cached: urls.length, failed: 0 })),
      openImageCache: does('openImageCache'),
      syncLog: {
        read: answers('syncLog.read', lastLines(['Sync log opened'])),
        open: does('syncLog.open'),
      },
      listSystemPrinters: answers('listSystemPrinters', () => ({
        ok: true,
        printers: [
          { name: 'EPSON TM-T20', displayName: 'EPSON TM-T20', isDefault: true },
          { name: 'Kitchen', displayName: 'Kitchen', isDefault: false },
        ],
      })),
    }
  }

  function androidMembers(): ShellBridge {
    // Undefined means that no customer screen is open. The status compares with undefined, so a
    // screen with the id 0 would count as open too.
    let openScreen: number | undefined
    return {
      platform: 'android',
      permissions: {
        requestPrinter: does('permissions.requestPrinter'),
        summary: answers('permissions.summary', () => ({
          bluetooth: true,
          camera: true,
          notifications: false,
        })),
      },
      getDeviceId: answers('getDeviceId', () => 'android-stand-in'),
      getNetworkSummary: answers('getNetworkSummary', () => ({ online: navigator.onLine, type: 'wifi' })),
      setSaleInProgress: does('setSaleInProgress'),
      keepAwake: does('keepAwake'),
      onShellResume: on('onShellResume'),
      listSystemPrinters: answers('listSystemPrinters', () => ({
        ok: true,
        printers: [
          { name: 'bt:PT-210', displayName: 'PT-210', transport: 'bluetooth', hasPermission: true },
          { name: 'usb:1234', displayName: 'USB printer', transport: 'usb', hasPermission: false },
        ],
      })),
      customerDisplay: {
        list: answers('customerDisplay.list', () => [
          { id: 1, name: 'Second screen', width: 1024, height: 600, presentation: true },
        ]),
        status: answers('customerDisplay.status', () => ({
          displayId: openScreen,
          active: openScreen !== undefined,
          enabled: openScreen !== undefined,
          displayName: 'Second screen',
        })),
        open: answers('customerDisplay.open', (_address: string, screenId: number, _terminalId: string) => {
          openScreen = screenId
          return { ok: true }
        }),
        close: answers('customerDisplay.close', () => {
          openScreen = undefined
          return { ok: true }
        }),
      },
    }
  }
}

/**
 * Any value in the address wins over the setting, so ?shell=none gives a page without a shell even
 * where VITE_SHELL names one.
 */
const chosen = new URLSearchParams(window.location.search).get('shell') ?? import.meta.env.VITE_SHELL
if (chosen === 'desktop' || chosen === 'android') {
  const { bridge, controls } = createShell(chosen)
  window.tillora = bridge
  window.shellStandIn = controls
  // The function is taken from the controls here, after createShell has put the updater in. The
  // first look comes a minute after loading, and one that falls due while another still runs
  // returns at once.
  setInterval(controls.lookForUpdate, LOOK_EVERY_MS)
}
