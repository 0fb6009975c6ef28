import { ChevronLeft } from 'lucide-react'
import { type ReactNode, use } from 'react'
import { Link } from 'react-router'
import { count as written } from '@/shared/officeText'
import { cn } from '@/ui/cn'
import { TINTED } from '@/ui/figures/tones'
import { PageHeading } from '@/ui/page/PageHeading'
import { PageIdentityContext } from '@/ui/page/pageIdentity'

const ACCENTS = {
  default: 'from-success to-primary',
  alert: 'from-warning to-destructive',
}

type PageHeaderProps = {
  title: string
  /** What the page is for, or whose it is. */
  subtitle?: ReactNode
  /** By itself the icon that menus have for the page. */
  icon?: ReactNode
  /** Where the page belongs, such as "Security · Perimeter". */
  eyebrow?: string
  /** `alert` for pages about what threatens. */
  accent?: keyof typeof ACCENTS | 'none'
  /** The list that a record belongs to. It stands before the name and leads back. */
  back?: { to: string; label: string }
  /** How many there are of what the page lists. */
  count?: number
  /** What is counted, where the title doesn't say it: "events". */
  unit?: string
  /** A `State`. */
  state?: ReactNode
  /** At most one of them is the main action, and it stands last. */
  actions?: ReactNode
  /** Among other things on a page that has a heading already. */
  embedded?: boolean
  className?: string
}

export function PageHeader({
  title,
  accent = 'default',
  back,
  count,
  unit,
  state,
  ...props
}: PageHeaderProps) {
  const { icon: Icon, about } = use(PageIdentityContext)
  const { embedded, icon = !embedded && Icon && <Icon />, eyebrow, actions } = props
  const { subtitle = embedded || back ? undefined : about } = props
  const Heading = embedded ? 'h2' : PageHeading
  return (
    <header
      className={cn(
        'flex min-h-control shrink-0 flex-wrap items-center gap-x-3 gap-y-2 sm:gap-x-6',
        props.className,
      )}
    >
      {/* Its longest word has room, and on a phone a few, or what stands beside it moves below. */}
      <div className="flex min-w-min flex-1 items-center gap-x-3 max-sm:min-w-40">
        {accent !== 'none' && (
          <span
            aria-hidden
            className={cn(
              'w-0.75 shrink-0 self-stretch rounded-full bg-linear-to-b print:hidden',
              ACCENTS[accent],
            )}
          />
        )}
        {icon && (
          <span
            aria-hidden
            className={cn(
              'grid size-10 shrink-0 place-items-center rounded-md max-sm:hidden print:hidden [&_svg]:size-5',
              TINTED.primary,
            )}
          >
            {icon}
          </span>
        )}
        <div className="min-w-0">
          {eyebrow && (
            <p className="font-mono text-muted-foreground text-xs uppercase leading-4 tracking-widest">
              {eyebrow}
            </p>
          )}
          <div className="flex flex-wrap items-center gap-x-1.5">
            <div className="flex min-w-0 items-baseline gap-x-2 text-xl leading-6">
              {back && <WayBack {...back} />}
              <Heading className="max-w-[calc(100vw-3rem)] break-words font-semibold tracking-[-0.01em]">
                {title}
              </Heading>
            </div>
            {count !== undefined && (
              <span className="rounded-full bg-foreground/7 px-2 font-medium text-muted-foreground text-xs tabular-nums leading-5">
                {written(count)} {unit}
              </span>
            )}
            {state}
          </div>
          {subtitle && (
            <p className="text-pretty text-muted-foreground leading-5 max-sm:line-clamp-2 max-sm:text-xs max-sm:leading-4">
              {subtitle}
            </p>
          )}
        </div>
      </div>
      {actions && (
        <div className="flex max-w-full shrink-0 flex-wrap items-center gap-2 print:hidden">{actions}</div>
      )}
    </header>
  )
}

const WayBack = ({ to, label }: { to: string; label: string }) => (
  <>
    <Link
      to={to}
      className="focus-ring rounded-sm text-muted-foreground hover:text-foreground max-sm:touch-area max-sm:-mx-1.5 max-sm:self-center"
    >
      <span className="max-sm:sr-only">{label}</span>
      <ChevronLeft aria-hidden className="size-6 sm:hidden" />
    </Link>
    <span aria-hidden className="text-mark max-sm:hidden">
      /
    </span>
  </>
)
