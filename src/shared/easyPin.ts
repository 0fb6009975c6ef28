const RUNS = ['1234', '4321', '0123', '3210']

/** The PINs that are tried first: one digit four times, and the runs. */
export function isEasyPin(pin: string): boolean {
  return /^(\d)\1{3}$/.test(pin) || RUNS.includes(pin)
}
