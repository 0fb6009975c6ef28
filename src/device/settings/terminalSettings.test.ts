/*
 * Runs the settings code and its hook against localStorage itself, with nothing mocked. Reading
 * may also write, because it moves older settings over, so the store is checked after the read.
 */
import { act, renderHook } from '@testing-library/react'
import { beforeEach, describe, expect, it } from 'vitest'
import { keepSessionPart, type SessionParts } from '../posSessionCache'
import { DEFAULT_TERMINAL_SETTINGS, readTerminalSettings, saveTerminalSettings } from './terminalSettings'
import { useTerminalSettings } from './useTerminalSettings'

const NOW = 'terminal_settings_v2'
const OLDER = 'terminal_settings_v1'
/**
 * Marks that the move to pages is done. From then on a stored 'auto' counts as a choice.
 */
const PAGED = 'terminal_settings_noscroll_flip_v1'

beforeEach(() => localStorage.clear())

describe("a device's settings", () => {
  // Columns: what is stored beforehand, what reading makes of it on top of the defaults, and what
  // then stands under NOW, null if nothing.
  it.each<[string, Record<string, string>, object, object | null]>([
    ['a new device', {}, {}, null],
    ['some settings', { [NOW]: '{"receiptWidth":32}' }, { receiptWidth: 32 }, { receiptWidth: 32 }],
    [
      'a scrolling grid moves to pages',
      { [NOW]: '{"gridMode":"auto","later":1}' },
      { later: 1 },
      { ...DEFAULT_TERMINAL_SETTINGS, later: 1 },
    ],
    [
      'a scrolling grid chosen since then stays',
      { [NOW]: '{"gridMode":"auto"}', [PAGED]: '1' },
      { gridMode: 'auto' },
      { gridMode: 'auto' },
    ],
    [
      'settings of an older release move once',
      { [OLDER]: '{"gridMode":"auto","scanOnly":true}' },
      { scanOnly: true },
      { ...DEFAULT_TERMINAL_SETTINGS, scanOnly: true },
    ],
  ])('%s', (_case, stored, settings, kept) => {
    Object.assign(localStorage, stored)
    expect(readTerminalSettings()).toEqual({ ...DEFAULT_TERMINAL_SETTINGS, ...settings })
    expect(JSON.parse(localStorage.getItem(NOW) ?? 'null')).toEqual(kept)
    // Set on a new device too, or an 'auto' chosen there later would be moved to pages.
    expect(localStorage.getItem(PAGED)).toBe('1')
  })

  it('stay as they are when they can not be read', () => {
    localStorage.setItem(NOW, '{"scanOnly":')
    expect(readTerminalSettings()).toEqual(DEFAULT_TERMINAL_SETTINGS)
    // Compares the whole store: the broken text stays, and no mark is set.
    expect({ ...localStorage }).toEqual({ [NOW]: '{"scanOnly":' })
  })

  it('have the paper of the receipt’s design until somebody chooses one here', () => {
    const design = (paper_width: number) =>
      keepSessionPart('receiptTemplate', 'c1', { paper_width } as SessionParts['receiptTemplate'])
    // Ties the till to company c1, under whose id the design is kept.
    localStorage.setItem('terminal_session', '{"terminal_id":"t1","customer_id":"c1"}')
    design(58)
    expect(readTerminalSettings().receiptWidth).toBe(32)
    // Another setting is no word on the paper.
    expect(saveTerminalSettings({ scanOnly: true }).receiptWidth).toBe(32)
    design(80)
    expect(readTerminalSettings().receiptWidth).toBe(42)
    saveTerminalSettings({ receiptWidth: 48 })
    // Must carry the chosen 48 along, as the 58 design would otherwise give 32 again.
    saveTerminalSettings({ scanOnly: false })
    design(58)
    expect(readTerminalSettings().receiptWidth).toBe(48)
  })

  it('reach an open till when they change', () => {
    const { result } = renderHook(useTerminalSettings)
    // The hook is already mounted, so the save itself has to make it render anew.
    act(() => void saveTerminalSettings({ requireClient: true }))
    expect(result.current).toEqual({ ...DEFAULT_TERMINAL_SETTINGS, requireClient: true })
    expect(readTerminalSettings()).toEqual(result.current)
  })
})
