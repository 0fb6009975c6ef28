export function ValuePointsStrip() {
  return null
}
