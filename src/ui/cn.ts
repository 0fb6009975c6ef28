import { type ClassValue, clsx } from 'clsx'
import { extendTailwindMerge } from 'tailwind-merge'

// Names that the theme adds: unknown ones would be taken for colours, or not be overridden.
const merge = extendTailwindMerge({
  extend: {
    theme: { spacing: ['control', 'control-sm', 'control-lg', 'row'], text: ['control'] },
  },
})

/** Joins class names; of two that set the same thing the later one wins. */
export function cn(...classes: ClassValue[]): string {
  return merge(clsx(classes))
}
