/** Channels that bring orders from outside send the extras of a dish as texts or as records. */
export const modifierNames = (modifiers: unknown): string[] =>
  (Array.isArray(modifiers) ? modifiers : [])
    .map((modifier) => String((modifier && typeof modifier === 'object' ? modifier.name : modifier) ?? ''))
    .filter(Boolean)
