/** What menus, selects and popovers have in common. */
export const popupClasses =
  'z-50 rounded-md border bg-popover text-popover-foreground shadow-popup outline-none data-[state=open]:animate-zoom-in data-[state=closed]:animate-zoom-out'

/** One line to choose in a menu or select; `data-highlighted` marks where the keyboard or the mouse is. */
export const choiceClasses =
  'relative flex min-h-8 cursor-default select-none items-center gap-2 rounded-sm px-2 py-1 text-control outline-none pointer-coarse:min-h-10 till:min-h-control data-highlighted:bg-muted data-disabled:pointer-events-none data-disabled:opacity-50 [&_svg]:size-4 [&_svg]:shrink-0'
