import { Section } from '@/ui/page/Section'

interface CapabilitiesProps {
  title: string
  note: string
  items: readonly string[]
}

/** What belongs to this part of the app. It has no ticks: nobody has checked it for the company in view. */
export function Capabilities({ title, note, items }: CapabilitiesProps) {
  return (
    <Section title={title} note={note}>
      <ul className="grid gap-x-8 sm:grid-cols-2">
        {items.map((item) => (
          <li key={item} className="flex min-h-8 items-center border-hairline border-b py-1">
            {item}
          </li>
        ))}
      </ul>
    </Section>
  )
}
