import type { ComponentProps } from 'react'

/** A receiver in a speech bubble, in the colour of the text around it. */
export function WhatsAppIcon(props: ComponentProps<'svg'>) {
  return (
    <svg
      aria-hidden
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth={2}
      strokeLinecap="round"
      strokeLinejoin="round"
      {...props}
    >
      <path d="M3 21l1.7-4.9A9 9 0 1 1 8.1 19.2z" />
      <path
        fill="currentColor"
        stroke="none"
        d="M9.5 7.3c.4-.2.8 0 1 .4l.6 1.4c.1.3 0 .6-.2.9l-.5.6c.6 1.2 1.6 2.1 2.8 2.7l.6-.6c.2-.2.6-.3.9-.2l1.4.7c.4.2.6.6.4 1-.3.9-1.2 1.6-2.2 1.5-3.3-.4-6-3-6.3-6.3-.1-1 .6-1.8 1.5-2.1z"
      />
    </svg>
  )
}
