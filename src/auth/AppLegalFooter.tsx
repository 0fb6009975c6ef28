import { Link } from 'react-router'
import { OWNER } from '@/shared/owner'
import { telephoneLink } from '@/shared/phone'
import { cn } from '@/ui/cn'

const LEGAL_PAGES = [
  { path: '/terms', name: 'Terms' },
  { path: '/legal/privacy-policy', name: 'Privacy' },
  { path: '/popia', name: 'POPIA' },
  { path: '/legal', name: 'Legal' },
]

const LINK = 'touch-area focus-ring rounded-sm hover:underline'

/**
 * Vite writes the value in when the application is built, so another number needs another build.
 * Unset or empty, it leaves the footer without a phone link.
 */
const PHONE: string | undefined = import.meta.env.VITE_OWNER_PHONE

/** Who stands behind the application, along the foot of a page. */
export function AppLegalFooter({ className }: { className?: string }) {
  return (
    <footer
      className={cn(
        'flex flex-wrap justify-center gap-x-4 gap-y-1 px-4 py-5 text-muted-foreground text-xs',
        className,
      )}
    >
      <span>
        © {new Date().getFullYear()} {OWNER}
      </span>
      {PHONE && (
        <a href={telephoneLink(PHONE)} className={LINK}>
          {PHONE}
        </a>
      )}
      {LEGAL_PAGES.map(({ path, name }) => (
        <Link key={path} to={path} className={LINK}>
          {name}
        </Link>
      ))}
    </footer>
  )
}
