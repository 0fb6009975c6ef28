export interface SaIdCheckResult {
  isValid: boolean
  error?: string
  dob?: Date
  gender?: 'female' | 'male'
  citizenship?: 'sa_citizen' | 'permanent_resident'
}

const CITIZENSHIPS: Record<string, SaIdCheckResult['citizenship']> = {
  0: 'sa_citizen',
  1: 'permanent_resident',
}

/** Two digits name no century: whoever would be born in a year to come was born a hundred years before. */
function birthDate(digits: string): Date | null {
  const [year, month, day] = [0, 2, 4].map((at) => Number(digits.slice(at, at + 2))) as [
    number,
    number,
    number,
  ]
  const century = year <= new Date().getFullYear() % 100 ? 2000 : 1900
  const date = new Date(Date.UTC(century + year, month - 1, day))
  return date.getUTCMonth() === month - 1 && date.getUTCDate() === day ? date : null
}

const sum = (digits: string): number => [...digits].reduce((total, digit) => total + Number(digit), 0)

/** What a South African identity number says of its holder, and whether it can be one. */
export function validateSaIdNumber(text: string | null | undefined): SaIdCheckResult {
  const digits = (text ?? '').replace(/\D/g, '')
  if (digits.length !== 13) return { isValid: false, error: 'ID number must be 13 digits' }
  const dob = birthDate(digits)
  if (!dob) return { isValid: false, error: 'Invalid date of birth in ID' }
  const holder = {
    dob,
    gender: Number(digits.slice(6, 10)) < 5000 ? ('female' as const) : ('male' as const),
    citizenship: CITIZENSHIPS[digits[10]!],
  }
  if (!holder.citizenship) return { isValid: false, error: 'Invalid citizenship digit in ID', ...holder }
  const places = (first: number) => [...digits.slice(0, 12)].filter((_, at) => at % 2 === first).join('')
  const check = (10 - ((sum(places(0)) + sum(String(Number(places(1)) * 2))) % 10)) % 10
  return check === Number(digits[12])
    ? { isValid: true, ...holder }
    : { isValid: false, error: 'ID number checksum failed', ...holder }
}
