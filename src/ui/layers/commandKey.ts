/** The key that shortcuts go with, by the name on this keyboard. */
export const COMMAND_KEY = /^(Mac|iP)/.test(navigator.platform) ? '⌘' : 'Ctrl'
