/** The address of one of a page's lists, narrowed to what a figure has counted. All else in the address stays. */
export function listPath(
  { pathname, params }: { pathname: string; params: URLSearchParams },
  table: string,
  list: string,
  filters: Record<string, string> = {},
): string {
  const kept = [...params].filter(([name]) => !name.startsWith(`${table}.`) && name !== table)
  const narrowed = Object.entries(filters).map(([key, value]) => [`${table}.filter.${key}`, value])
  return `${pathname}?${new URLSearchParams([...kept, [table, list], ...narrowed] as string[][])}`
}
