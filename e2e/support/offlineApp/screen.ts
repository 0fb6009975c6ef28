/**
 * Holds the text that names its build, apart from the page's first script.
 */
declare const BUILD: string

export const screen = `screen of the ${BUILD}`
