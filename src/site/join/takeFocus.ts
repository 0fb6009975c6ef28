/** As a `ref`: the small library that guests load obeys `autoFocus` only while the page opens. */
export const takeFocus = (field: HTMLInputElement | null) => field?.focus()
