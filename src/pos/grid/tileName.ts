/** The size at the end of a name stays whole: "2 l" doesn't lose its "l" to the next line. */
export const tileName = (name: string): string => name.replace(/(\d) (?=\p{L}{1,2}$)/u, '$1\u00a0')
