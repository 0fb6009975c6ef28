/** The same colour dark or pale enough for text and icons on the page. */
export const inkOf = (colour: string): string =>
  `oklch(from color-mix(in xyz-d65, color(from ${colour} var(--as-middle)) 74%, var(--far-side)) l calc(c * var(--regain)) h)`

type Declarations = Readonly<Record<string, string>>

let rules: CSSStyleSheet | undefined
let made = 0

/**
 * Gives a class for each colour. The theme's sums for a readable colour are long, and the browser does them anew for
 * every element that has them in its own style, but only once for all that share a class.
 */
function classForEach(style: (colour: string) => Declarations): (colour: string) => string {
  const classes = new Map<string, string>()
  return (colour) => {
    const present = classes.get(colour)
    if (present) return present
    rules ??= document.head.appendChild(document.createElement('style')).sheet!
    const name = `tile-colour-${made++}`
    const at = rules.insertRule(`.${name} {}`, rules.cssRules.length)
    const rule = rules.cssRules[at] as CSSStyleRule
    // One by one: whatever somebody has typed as a colour can't become another rule.
    for (const [property, value] of Object.entries(style(colour))) rule.style.setProperty(property, value)
    classes.set(colour, name)
    return name
  }
}

/** A tile in any colour that somebody chose, with text on it that can be read: the theme's own sums do both. */
export const filledWith = classForEach((colour) => ({
  'background-color': `color(from ${colour} var(--as-fill))`,
  color: `color(from ${colour} var(--as-text-on-fill))`,
}))

/** A department's colour as a quiet ground, and in full for the icon on it. The text keeps the page's own colour. */
export const tonedWith = classForEach((colour) => ({
  'background-color': `color-mix(in oklab, var(--card-base), ${colour} 13%)`,
  color: inkOf(colour),
}))
