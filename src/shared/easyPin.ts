const RUNS = ['1234', '4321', '0123', '3210']

const LONG_RUNS = ['0123456789', '9876543210']

/** The PINs that are tried first: one digit all along, and the runs. */
export function isEasyPin(pin: string): boolean {
  if (/^(\d)\1{3,}$/.test(pin) || RUNS.includes(pin)) return true
  return pin.length > 4 && LONG_RUNS.some((run) => run.includes(pin))
}
