import { ChevronLeft, ChevronRight } from 'lucide-react'
import { type ComponentProps, createElement } from 'react'
import { DayPicker } from 'react-day-picker'
import { buttonVariants } from '@/ui/Button'
import { cn } from '@/ui/cn'

const ARROWS = { left: ChevronLeft, right: ChevronRight, up: ChevronLeft, down: ChevronRight }
const arrowButton = cn(buttonVariants({ variant: 'ghost', size: 'icon' }), 'size-8 till:size-control-sm')

/** Months with days to pick: one, several or a range, by `mode`. Weeks start on Monday. */
export function Calendar({ className, classNames, ...props }: ComponentProps<typeof DayPicker>) {
  return (
    <DayPicker
      weekStartsOn={1}
      showOutsideDays
      className={className}
      classNames={{
        months: 'relative flex flex-wrap gap-4',
        month: 'grid gap-2',
        month_caption: 'flex h-8 items-center justify-center till:h-control-sm',
        caption_label: 'font-medium text-control',
        nav: 'absolute inset-x-0 top-0 flex justify-between',
        button_previous: arrowButton,
        button_next: arrowButton,
        weekday: 'h-7 font-normal text-muted-foreground text-xs',
        day: 'p-0 text-center',
        day_button:
          'focus-ring size-9 rounded-md text-control tabular-nums hover:bg-accent hover:text-accent-foreground disabled:pointer-events-none till:size-control-sm',
        today: '[&>button]:font-bold [&>button]:text-primary',
        outside: '[&>button]:text-muted-foreground',
        disabled: 'opacity-40',
        selected:
          '[&>button]:bg-primary [&>button]:text-primary-foreground [&>button]:hover:bg-primary [&>button]:hover:text-primary-foreground',
        range_middle:
          'bg-accent [&>button]:bg-transparent [&>button]:text-accent-foreground [&>button]:hover:bg-transparent [&>button]:hover:text-accent-foreground',
        range_start: 'rounded-l-md bg-accent',
        range_end: 'rounded-r-md bg-accent',
        hidden: 'invisible',
        ...classNames,
      }}
      components={{
        Chevron: ({ orientation = 'right' }) => createElement(ARROWS[orientation]),
      }}
      {...props}
    />
  )
}
