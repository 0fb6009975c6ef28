import type { ReactNode } from 'react'

/** A page of figures and notices. They need more room between them than the parts of a list. */
export const Overview = ({ children }: { children: ReactNode }) => (
  <div className="flex flex-col gap-4">{children}</div>
)
