import { ESC_POS } from './escpos/commands'
import { formatReceiptDate } from './escpos/lines'

const { INIT, ALIGN_CENTER, BOLD_ON, BOLD_OFF, CUT_PAPER_FEED } = ESC_POS

/** Of a printer that the office has set up. */
export const printerTestSlip = ({ name, model }: { name: string; model?: string | null }): string =>
  `${INIT}${ALIGN_CENTER}${BOLD_ON}Tillora Test Print${BOLD_OFF}\n\n` +
  `Printer: ${name}\nModel: ${model || 'Generic'}\nStatus: OK\n\n\n${CUT_PAPER_FEED}`

/** Of a printer that is being chosen at a terminal. */
export const terminalTestSlip = ({ isNetwork = false, now = new Date() } = {}): string =>
  `${INIT}${ALIGN_CENTER}Tillora Printer Test\n${formatReceiptDate(now)}\n\n` +
  `${isNetwork ? 'Network print OK' : 'If you can read this, your\nreceipt printer is working.'}\n\n\n${CUT_PAPER_FEED}`

/** Of a printer that QZ Tray has found. */
export const qzTestSlip = (printer: string): string =>
  `${INIT}${ALIGN_CENTER}${BOLD_ON}Tillora QZ Test${BOLD_OFF}\n\n` +
  `Printer: ${printer}\nVia: QZ Tray\nStatus: OK\n\n\n${CUT_PAPER_FEED}`
