import { Avatar as Primitive } from 'radix-ui'
import { cn } from '@/ui/cn'

export function initials(name: string): string {
  const words = name.trim().split(/\s+/)
  const first = [...(words[0] ?? '')][0] ?? ''
  const last = words.length > 1 ? ([...words.at(-1)!][0] ?? '') : ''
  return (first + last).toUpperCase()
}

/** A person's or company's picture; the initials until it has loaded, and where there is none. */
export function Avatar({
  name,
  src,
  initials: letters = initials(name),
  className,
}: {
  name: string
  src?: string | null
  initials?: string
  className?: string
}) {
  return (
    <Primitive.Root
      className={cn(
        'inline-grid size-8 shrink-0 select-none place-items-center overflow-hidden rounded-full bg-secondary font-medium text-secondary-foreground text-xs',
        className,
      )}
    >
      {src && <Primitive.Image src={src} alt={name} className="size-full object-cover" />}
      <Primitive.Fallback title={name}>
        {/* Not a name, and what it stands on says whose they are. */}
        <span aria-hidden>{letters}</span>
      </Primitive.Fallback>
    </Primitive.Root>
  )
}
