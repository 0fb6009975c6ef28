export function FinanceLaunchSection() {
  return null
}
