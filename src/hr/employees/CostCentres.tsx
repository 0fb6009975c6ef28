export default function CostCentres() {
  return null
}
