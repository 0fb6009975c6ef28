/** Without case and accents, for searching: "droewors" finds "Droëwors". */
export function plainText(value: unknown): string {
  if (value === null || value === undefined) return ''
  return String(value).normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()
}
