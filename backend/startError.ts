/** A start that can't succeed for a reason that its message explains. */
export class StartError extends Error {}
