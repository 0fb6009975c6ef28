export type Tone = 'primary' | 'success' | 'info' | 'warning' | 'destructive'

/** A light tint of the colour, and on it the colour itself. */
export const TINTED: Record<Tone, string> = {
  primary: 'bg-primary/10 text-primary',
  success: 'bg-success/8 text-success',
  info: 'bg-info/10 text-info',
  warning: 'bg-warning/15 text-warning',
  destructive: 'bg-destructive/10 text-destructive',
}
