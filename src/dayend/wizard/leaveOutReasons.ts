/**
 * Offers the reasons for leaving a till out of a day end, and turns a stored reason back into text
 * for reading.
 */
export const LEAVE_OUT_REASONS = [
  { value: 'terminal_offline', label: 'Terminal is offline / unreachable' },
  { value: 'hardware_failure', label: 'Terminal hardware failure' },
  { value: 'terminal_decommissioned', label: 'Terminal decommissioned / replaced' },
  { value: 'staff_unavailable', label: 'No staff available to close shift' },
  { value: 'other', label: 'Other (specify in notes)' },
] as const

export type LeaveOutReason = (typeof LEAVE_OUT_REASONS)[number]['value']

/** Stored as "[terminal_offline] struck by lightning". */
export function leaveOutReason(stored: string | null): string {
  // "[other] key lost" becomes "Other (specify in notes) — key lost". Text without a code in front
  // is shown as it stands, and null as "excluded".
  const [, code, notes] = /^\[(\w+)\]\s*(.*)$/s.exec(stored ?? '') ?? []
  const label = LEAVE_OUT_REASONS.find(({ value }) => value === code)?.label
  return [label ?? stored ?? 'excluded', notes].filter(Boolean).join(' — ')
}
