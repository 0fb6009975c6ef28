import { storedJson } from '@/shared/stored'
import { readSessionPart } from '../posSessionCache'
import { readTerminalSession } from '../terminalSession'

const SETTINGS_KEY = 'terminal_settings_v2'
const OLDER_SETTINGS_KEY = 'terminal_settings_v1'
/** Tills moved from a scrolling grid to pages once. Whoever chooses scrolling after that keeps it. */
const PAGED_KEY = 'terminal_settings_noscroll_flip_v1'

export const SETTINGS_CHANGED = 'terminal-settings-changed'

export interface TerminalSettings {
  /** When the till asks for the cashier's code again. "cash_only": after payments that open the drawer. */
  lockMode: 'always' | 'inactivity' | 'cash_only' | 'never'
  inactivityMinutes: number
  /** "paginated": fixed tiles in pages. "auto": one catalogue that scrolls. */
  gridMode: 'paginated' | 'auto'
  offlineCatalog: boolean
  /** "square": monitors of 4:3 or 5:4. "wide": 16:9 or 16:10. "auto": as the screen is. */
  displayProfile: 'auto' | 'square' | 'wide'
  inputMode: 'touch' | 'mouse'
  /** Characters in a line: 32 on paper of 58 mm, 42 or, condensed, 48 on 80 mm. */
  receiptWidth: number
  /** Products in a row and rows in a page. 0 follows the screen. */
  gridCols: number
  gridRows: number
  /** No product grid: products come by barcode, PLU or name. */
  scanOnly: boolean
  /** No payment without a client's account on the sale. */
  requireClient: boolean
}

export const DEFAULT_TERMINAL_SETTINGS: Readonly<TerminalSettings> = {
  lockMode: 'always',
  inactivityMinutes: 10,
  gridMode: 'paginated',
  offlineCatalog: false,
  displayProfile: 'auto',
  inputMode: 'touch',
  receiptWidth: 42,
  gridCols: 0,
  gridRows: 0,
  scanOnly: false,
  requireClient: false,
}

/** This device's own settings. They never fail: a till with the defaults still sells. */
export function readTerminalSettings(): TerminalSettings {
  try {
    const current = localStorage.getItem(SETTINGS_KEY)
    const stored = current ?? localStorage.getItem(OLDER_SETTINGS_KEY)
    const own: Partial<TerminalSettings> = JSON.parse(stored ?? '{}')
    const settings: TerminalSettings = {
      ...DEFAULT_TERMINAL_SETTINGS,
      ...own,
      receiptWidth: own.receiptWidth ?? designedWidth(),
    }
    if (current === null || localStorage.getItem(PAGED_KEY) === null) {
      const scrolls = settings.gridMode === 'auto'
      if (scrolls) settings.gridMode = 'paginated'
      if (stored !== null && (scrolls || current === null)) store(settings)
      localStorage.setItem(PAGED_KEY, '1')
    }
    return settings
  } catch {
    return { ...DEFAULT_TERMINAL_SETTINGS }
  }
}

/** Of the paper for which the company has designed its receipts, in millimetres. */
export const columnsOnPaper = (paperWidth: number | null | undefined): number =>
  paperWidth === 58 ? 32 : DEFAULT_TERMINAL_SETTINGS.receiptWidth

/** For devices that nobody has given a width of their own. */
const designedWidth = () =>
  columnsOnPaper(readSessionPart('receiptTemplate', readTerminalSession()?.customer_id)?.paper_width)

/** Throws when the device can't keep the settings: the till must not seem to have taken them. */
export function saveTerminalSettings(changes: Partial<TerminalSettings>): TerminalSettings {
  const settings = { ...readTerminalSettings(), ...changes }
  const { receiptWidth: ownWidth } = storedJson<Partial<TerminalSettings>>(SETTINGS_KEY, {})
  // What comes from the design is no choice of this device, and follows the next design.
  store({ ...settings, receiptWidth: changes.receiptWidth ?? ownWidth })
  window.dispatchEvent(new CustomEvent(SETTINGS_CHANGED, { detail: settings }))
  return settings
}

const store = (settings: Partial<TerminalSettings>) =>
  localStorage.setItem(SETTINGS_KEY, JSON.stringify(settings))
