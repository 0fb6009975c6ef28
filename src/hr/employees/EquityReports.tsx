export default function EquityReports() {
  return null
}
