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
