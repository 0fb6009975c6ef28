/** Weighed goods count by the kilogram. */
export function itemsText(count: number): string {
  const items = Number(count.toFixed(3))
  return `${items} ${items === 1 ? 'item' : 'items'}`
}
