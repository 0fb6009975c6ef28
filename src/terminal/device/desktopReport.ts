/*
 * Turns one reading of the desktop shell and its connection probes into text that can be passed
 * on. The functions fetch nothing: the caller brings a DesktopReport, and absent values become
 * readable words.
 */
import type { DesktopDiagnostics } from '@/core/shell/bridge'
import { isDesktop } from '@/core/shell/platform'
import type { DesktopProbeResults } from './backendProbes'
import { shellVersionOf } from './terminalReport'

/**
 * Without a version, the desktop shell shows 'Checking…' and a browser 'Web preview'; null
 * diagnostics are therefore fine here.
 */
export const shellVersionText = (diagnostics: DesktopDiagnostics | null): string =>
  shellVersionOf(diagnostics) ?? (isDesktop() ? 'Checking…' : 'Web preview')

export interface DesktopReport {
  readAt: Date
  diagnostics: DesktopDiagnostics | null
  updateLog: string
  probes: DesktopProbeResults
}

/** Markdown, for support staff who can't stand before the terminal. */
export function desktopReport({ readAt, diagnostics, updateLog, probes }: DesktopReport): string {
  // Probes go in as JSON: one not yet run reads null, one under way "pending". An absent online
  // flag reads 'no', the same as false.
  return [
    '# Tillora Desktop Diagnostics',
    `Captured: ${readAt.toISOString()}`,
    `Shell version: ${shellVersionText(diagnostics)}`,
    `Electron package version: ${diagnostics?.electronAppVersion ?? 'n/a'}`,
    `Desktop online: ${diagnostics?.online ? 'yes' : 'no'}`,
    `QZ Tray installed: ${diagnostics?.qzTrayInstalled ? 'yes' : 'no'}`,
    `Install folder: ${diagnostics?.installDir ?? 'n/a'}`,
    `Log folder: ${diagnostics?.update?.updatesDir ?? 'n/a'}`,
    `Update state: ${JSON.stringify(diagnostics?.update?.updateState ?? {})}`,
    `Connectivity: ${JSON.stringify(probes)}`,
    '',
    '# Update log tail',
    updateLog || 'No update log entries.',
  ].join('\n')
}
