import { Check } from 'lucide-react'
import { Section } from '@/ui/Section'

interface CapabilitiesProps {
  title: string
  note: string
  items: readonly string[]
}

/** What this part of the app does, for every company. */
export function Capabilities({ title, note, items }: CapabilitiesProps) {
  return (
    <Section title={title} note={note}>
      <ul className="grid gap-x-8 sm:grid-cols-2">
        {items.map((item) => (
          <li key={item} className="flex min-h-8 items-center gap-2 border-hairline border-b py-1">
            <Check aria-hidden className="size-4 shrink-0 text-muted-foreground" />
            {item}
          </li>
        ))}
      </ul>
    </Section>
  )
}
