/** The names of the built files carry their content, so the page of a new build names others. */
export function assetsNamedIn(html: string): string[] {
  return html.match(/\/assets\/[^"'\s)]+/g) ?? []
}
