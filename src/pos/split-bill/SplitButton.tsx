import type { ComponentProps } from 'react'
import { Button } from '@/ui/Button'

/** Where the payment that follows has its own. */
export const SplitButton = (props: ComponentProps<typeof Button>) => (
  <Button className="h-18 w-full shrink-0 self-end text-2xl tabular-nums sm:w-[22.9375rem]" {...props} />
)
