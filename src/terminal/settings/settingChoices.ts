/*
 * Holds the values that can be chosen for five of the device's settings, each with the label and
 * hint that people read. The lists are plain data: the controls that get them draw the options and
 * save the value. Their types are taken from TerminalSettings, so a value that the setting doesn't
 * know fails to compile.
 */
import type { TerminalSettings } from '@/device/settings/terminalSettings'

/**
 * Value is what gets saved; label and hint are only for reading and can be reworded without
 * touching saved settings.
 */
export interface SettingOption<Value> {
  value: Value
  label: string
  hint: string
}

/**
 * Looks up the type by the name of the setting, so 'receiptWidth' asks for its numbers and
 * 'lockMode' for its words. A value left out of a list is not noticed by the compiler.
 */
type Options<Name extends keyof TerminalSettings> = readonly SettingOption<TerminalSettings[Name]>[]

/**
 * The labels carry the letters A to D, so a changed order needs changed letters.
 */
export const LOCK_MODES: Options<'lockMode'> = [
  {
    value: 'always',
    label: 'A — Always lock (most secure)',
    hint: 'Prompt for code after every completed sale. Current behaviour.',
  },
  {
    value: 'inactivity',
    label: 'B — Lock after inactivity only',
    hint: 'Stay signed in between sales; lock after idle minutes.',
  },
  {
    value: 'cash_only',
    label: 'C — Lock only after cash payments',
    hint: 'Card/account sales stay signed in; cash & split sales require re-auth (drawer opened).',
  },
  {
    value: 'never',
    label: 'D — Continuous cashier (stay signed in)',
    hint: 'Cashier stays signed in between sales. PIN is still required to open the till, do cash-up, view reports, or switch user (use the user icon in the header).',
  },
]

export const GRID_MODES: Options<'gridMode'> = [
  {
    value: 'auto',
    label: 'Scrolling catalogue',
    hint: 'Loads more products as you scroll; useful for mouse-driven back-office screens.',
  },
  {
    value: 'paginated',
    label: 'No-scroll pages',
    hint: 'Fixed tile size with Prev/Next buttons — recommended for POS terminals.',
  },
]

/**
 * What 'auto' comes to is worked out in useDisplayProfile from width divided by height: 5:4 is
 * 1.25 and square, 16:10 is 1.6 and wide.
 */
export const DISPLAY_PROFILES: Options<'displayProfile'> = [
  {
    value: 'auto',
    label: 'Auto-detect',
    hint: 'Square monitors (4:3, 5:4) get 4 columns; widescreen gets 6.',
  },
  {
    value: 'square',
    label: 'Square (4:3 / 5:4)',
    hint: 'For older LG / Dell square monitors — fewer columns, taller tiles, no horizontal squeeze.',
  },
  {
    value: 'wide',
    label: 'Widescreen (16:9 / 16:10)',
    hint: 'Standard modern POS displays — 6 columns.',
  },
]

export const INPUT_MODES: Options<'inputMode'> = [
  {
    value: 'touch',
    label: 'Touch screen',
    hint: 'Larger tiles, bigger fonts, easy finger targets.',
  },
  {
    value: 'mouse',
    label: 'Keyboard & mouse',
    hint: 'Denser layout, more products per page — for non-touch monitors like the LG square.',
  },
]

/**
 * The value is the number of characters on a line, not millimetres: two of the options are for 80
 * mm paper.
 */
export const RECEIPT_WIDTHS: Options<'receiptWidth'> = [
  {
    value: 32,
    label: '58 mm (32 columns)',
    hint: 'Narrow thermal printers — most receipt printers labelled "58mm".',
  },
  {
    value: 42,
    label: '80 mm (42 columns) — default',
    hint: 'Standard 80mm Epson / Star printers using Font A.',
  },
  {
    value: 48,
    label: '80 mm (48 columns)',
    hint: '80mm printer set to Font B / condensed — more characters per line.',
  },
]
