/** A number as paper shows it: in the country's own form, amounts with cents. What is no number stays as it is. */
export function formatReportCell(value: unknown, currency = false): string {
  if (value === null || value === undefined || value === '') return ''
  const number = Number(value)
  if (!Number.isFinite(number)) return String(value)
  // A refund of nothing would read "-0,00".
  const shown = Number(number.toFixed(2)) === 0 ? 0 : number
  const text = shown.toLocaleString('en-ZA', {
    minimumFractionDigits: currency ? 2 : 0,
    maximumFractionDigits: 2,
  })
  return currency ? `R ${text}` : text
}
