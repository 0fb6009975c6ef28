import type { ComponentProps } from 'react'
import { cn } from '@/ui/cn'

/** Stands where content will come: give it the size of what it replaces. */
export function Skeleton({ className, ...props }: ComponentProps<'div'>) {
  return <div aria-hidden className={cn('animate-pulse rounded-md bg-muted', className)} {...props} />
}
