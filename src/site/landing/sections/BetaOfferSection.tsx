export function BetaOfferSection() {
  return null
}
