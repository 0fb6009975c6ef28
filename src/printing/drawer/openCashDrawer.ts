/*
 * Sends the drawer's opening pulses as a print job to the active printer, with the settings of
 * `DRAWER_KICK` for each way of printing, and turns a failure into an error with a readable
 * message.
 */
import { isAppleTouchDevice } from '@/core/shell/platform'
import { getActivePrinter } from '../activePrinter'
import { ESC_POS } from '../escpos/commands'
import { type PrintKind, sendToPrinter } from '../transports/sendToPrinter'

const DRAWER_KICK: PrintKind = {
  what: 'cash drawer',
  order: ['network', 'windows', 'qz'],
  android: { timeoutMs: 6000, noPrinter: 'No Android receipt printer is assigned to open the cash drawer.' },
  network: { timeoutMs: 3500, waitMs: 4000 },
  windows: { timeoutMs: 6000 },
  qz: {
    waitMs: 4000,
    checkPrinter: true,
    notRunning: () =>
      isAppleTouchDevice()
        ? 'An iPad or iPhone opens no cash drawer'
        : 'QZ Tray is not running on this terminal',
    noPrinter: 'No printer configured for cash drawer kick',
  },
}

/** Opens the drawer that hangs on the receipt printer. Throws what the cashier should read. */
export async function openCashDrawer(): Promise<void> {
  // Both pins get their pulse in one job, so nobody has to set which of them the drawer hangs on.
  const commands = ESC_POS.INIT + ESC_POS.CASH_DRAWER_KICK + ESC_POS.CASH_DRAWER_KICK_PIN5
  const job = { commands, jobName: 'Tillora Drawer Kick', label: 'Kick' }
  try {
    await sendToPrinter(getActivePrinter(), job, DRAWER_KICK)
  } catch (error) {
    // Something thrown that is no `Error`, or one with an empty message, ends in the general
    // sentence below.
    const message = error instanceof Error && error.message
    throw new Error(message || 'Could not open cash drawer. Check printer connection.')
  }
}
