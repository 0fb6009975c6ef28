export function FeatureTrustStrip() {
  return null
}
