import { BookOpen, Star } from 'lucide-react'
import { Link } from 'react-router'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { REPORT_CATEGORIES, type ReportDefinition } from './catalogue'

interface ReportCardProps {
  report: ReportDefinition
  to: string
  isFavourite: boolean
  onToggleFavourite: () => void
}

export function ReportCard({ report, to, isFavourite, onToggleFavourite }: ReportCardProps) {
  const { name, description, category, needsBook } = report
  const Icon = REPORT_CATEGORIES[category].icon
  return (
    <li className="relative flex gap-3 rounded-lg border bg-card p-3 shadow-card hover:bg-muted">
      <Icon aria-hidden className="mt-0.5 size-4 shrink-0 text-muted-foreground" />
      <div className="min-w-0 grow">
        <Link to={to} className="focus-ring rounded-sm pr-8 font-medium after:absolute after:inset-0">
          {name}
        </Link>
        <p className="mt-0.5 line-clamp-2 text-muted-foreground text-xs">{description}</p>
        {needsBook && (
          <p className="mt-1 flex items-center gap-1 text-muted-foreground text-xs">
            <BookOpen aria-hidden className="size-3" /> Requires book
          </p>
        )}
      </div>
      <Button
        variant="ghost"
        size="icon"
        aria-label={`Favorite ${name}`}
        aria-pressed={isFavourite}
        onClick={onToggleFavourite}
        className="absolute top-1 right-1 size-control-sm"
      >
        <Star className={cn(isFavourite ? 'fill-amber-400 text-amber-500' : 'text-muted-foreground')} />
      </Button>
    </li>
  )
}
