export { change, count, money } from '@/shared/officeText'

export function sum(values: readonly number[]): number {
  return values.reduce((total, value) => total + value, 0)
}
