/**
 * Over the order, with its last button where the way to pay is: the finger stays. For what is typed while a customer
 * waits.
 */
export const SHEET =
  'top-(--messages) right-0 bottom-0 left-auto max-h-none max-w-[48rem] translate-none rounded-none border-y-0 border-r-0 data-[state=open]:animate-none sm:w-full'

/** The tabs of a sheet, hit in a hurry like all else on it. */
export const SHEET_TAB =
  'h-12! flex-1 text-lg data-[state=active]:bg-foreground data-[state=active]:text-background dark:data-[state=active]:bg-foreground dark:data-[state=active]:text-background'

/** Over everything but the till's messages. The last button lies where the way to pay is. */
export const WHOLE =
  'top-(--messages) inset-x-0 bottom-0 max-h-none w-full max-w-none translate-none rounded-none border-x-0 border-b-0 data-[state=open]:animate-none'

/** Takes the money. */
export const SUBMIT =
  'h-18 text-2xl tabular-nums max-sm:h-auto max-sm:min-h-18 max-sm:whitespace-normal max-sm:px-2 max-sm:text-xl'

/** A form of fields at the right, what types into them at the left, and two buttons. On a hand-held till all but these are rows. */
export const FIELDS_BESIDE =
  'grid flex-1 content-end gap-x-6 gap-y-4 max-sm:gap-x-2 tight:gap-y-2 max-sm:grid-cols-[auto_minmax(0,1fr)] max-sm:*:first:col-span-2 max-sm:*:nth-2:col-span-2 sm:grid-cols-[1fr_22.9375rem]'
