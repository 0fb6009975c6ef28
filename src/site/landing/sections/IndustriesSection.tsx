export function IndustriesSection() {
  return null
}
