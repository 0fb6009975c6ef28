import { cn } from '@/ui/cn'

/** So many letters fit on a table in the size of its number. */
const SHORT = 5

export const isLongName = (name: string) => name.length > SHORT

/** "Terrace window 16": small letters, and the number at the end as large as that of any other table. */
export function TableName({ name, className }: { name: string; className?: string }) {
  const [, words, number] = (isLongName(name) && /^(.*[^\d\s])\s*(\d+\w?)$/.exec(name)) || []
  const small = words ?? (isLongName(name) ? name : null)
  return (
    <span
      className={cn(
        'pointer-events-none block max-w-full text-center font-bold text-xl leading-5',
        className,
      )}
    >
      {small && <span className="line-clamp-2 break-words text-[0.6em] leading-[1.1]">{small}</span>}
      {number ?? (small ? null : name)}
    </span>
  )
}
