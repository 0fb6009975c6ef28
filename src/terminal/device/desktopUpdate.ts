/*
 * Holds the resting state of a desktop update and the small rules for reading and showing one.
 * Nothing here keeps state or calls the shell.
 */
import type { DesktopUpdateState } from '@/core/shell/bridge'

export const DEFAULT_DESKTOP_UPDATE_STATE: Readonly<DesktopUpdateState> = {
  available: false,
  downloaded: false,
  downloading: false,
  installing: false,
  phase: 'idle',
  statusText: 'Idle',
  version: null,
  releaseNotes: null,
  error: null,
  progress: 0,
  downloadedBytes: 0,
  totalBytes: 0,
  updatePath: null,
}

/**
 * A key that is present wins, even when its value is undefined; the default fills absent keys.
 */
export const withUpdateDefaults = (state: Partial<DesktopUpdateState>): DesktopUpdateState => ({
  ...DEFAULT_DESKTOP_UPDATE_STATE,
  ...state,
})

/** Whole, from 0 to 100, whatever a shell reports. */
export const percentOf = (progress: unknown): number =>
  Math.min(100, Math.max(0, Math.round(Number(progress) || 0)))

/**
 * 52428800 gives "50.0 MB"; null or text that is no number gives "0 MB".
 */
export function formatMegabytes(bytes: unknown): string {
  const megabytes = (Number(bytes) || 0) / 1024 / 1024
  return megabytes === 0 ? '0 MB' : `${megabytes.toFixed(1)} MB`
}

/** Another window of the shell installs already. */
export const isUpdateBusy = ({ phase, statusText }: DesktopUpdateState): boolean =>
  phase === 'busy' || /already running/i.test(statusText)
