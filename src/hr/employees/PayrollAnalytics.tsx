export default function PayrollAnalytics() {
  return null
}
