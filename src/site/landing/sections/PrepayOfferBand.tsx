export function PrepayOfferBand() {
  return null
}
