/*
 * Checks how the printer form picks a printer, reads a port and names a connection. The shell is
 * played by window.tillora, so a single test can run as a browser, an Android till and a desktop
 * in turn; it is removed after each test, or the next one would inherit it.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { createShell } from '@/core/shell/standIn'
import { chosenPrinter, formOf, installedPrinter, selectedPrinter } from './printerForm'

afterEach(() => {
  delete window.tillora
})

/**
 * The second name is the usual printer, so a list of one has none and its first is taken.
 */
const found = (...names: string[]) =>
  names.map((name, at) => ({ name, displayName: name, isDefault: at === 1 }))

it('chooses the printer that this device has: the one that prints already, or its usual one', () => {
  expect(selectedPrinter('', found('PDF', 'Epson'))).toBe('Epson')
  expect(selectedPrinter('PDF', found('PDF', 'Epson'))).toBe('PDF')
  // The office has named one that hangs on another computer.
  expect(selectedPrinter('Front counter', found('Star'))).toBe('Star')
  expect(selectedPrinter('Front counter', [])).toBe('Front counter')
  // The browser's own dialog has no printer by that name.
  const browser = {
    connection_type: 'browser',
    name: 'Till slip',
    qz_printer_name: null,
    ip_address: null,
    port: null,
    assigned_terminal_id: null,
  }
  expect(formOf(browser)).toMatchObject({ mode: 'qz', name: '' })
  expect(formOf({ ...browser, assigned_terminal_id: 'own' })).toMatchObject({ mode: 'dialog' })
})

// 'abc', '0' and '' become NaN or 0 and fall to the default, while -5 counts as a number and is
// raised to 1.
it.each([
  ['abc', 9100],
  ['0', 9100],
  ['', 9100],
  ['-5', 1],
  ['99999', 65_535],
  ['9101', 9101],
])('takes the port "%s" for %i', (port, taken) => {
  const form = { mode: 'network', name: '', ipAddress: '10.0.0.7', port } as const
  expect(chosenPrinter(form)).toMatchObject({ name: 'Network 10.0.0.7', port: taken, qz_printer_name: null })
})

it('saves a printer under the way that the device has to it', () => {
  const connection = (name: string) => installedPrinter(name).connection_type
  // No shell is set yet, so the mode is 'qz' and the prefix is not looked at.
  expect(connection('usb:1')).toBe('qz')
  vi.spyOn(console, 'info').mockImplementation(() => {})
  window.tillora = createShell('android').bridge
  expect(['usb:1', 'bt:PT-210'].map(connection)).toEqual(['usb', 'bluetooth'])
  window.tillora = createShell('desktop').bridge
  expect(connection('EPSON TM-T20')).toBe('qz')
})
