import { cn } from '@/ui/cn'

const LOOKS = {
  /** The accent, with navy letters: white ones would be too pale on it. */
  filled: 'bg-primary text-primary-foreground hover:brightness-110',
  outline: 'border border-input hover:bg-foreground/10',
  ghost: 'hover:bg-foreground/10',
}

const SIZES = {
  small: 'min-h-10 px-4 py-1.5 text-sm',
  large: 'min-h-12 px-6 py-2.5 text-base',
}

/** How links and buttons of the public pages look. An arrow at their end slides on hover. */
export function siteButton(look: keyof typeof LOOKS, size: keyof typeof SIZES = 'large', more?: string) {
  return cn(
    'group focus-ring wrap-normal inline-flex items-center justify-center gap-2 rounded-md text-center font-semibold',
    '[&>svg]:size-4.5 [&>svg]:shrink-0',
    LOOKS[look],
    SIZES[size],
    more,
  )
}

export const SLIDING_ARROW = 'transition-transform group-hover:translate-x-1 motion-reduce:transition-none'
