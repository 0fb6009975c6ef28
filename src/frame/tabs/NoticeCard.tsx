import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Card } from '@/ui/page/Card'
import { PageHeading } from '@/ui/page/PageHeading'

interface NoticeCardProps {
  icon: LucideIcon
  title: string
  text: ReactNode
  action?: string
  onAction?: () => void
  className?: string
}

/** Stands in place of a page that can't be shown. */
export function NoticeCard({ icon: Icon, title, text, action, onAction, className }: NoticeCardProps) {
  return (
    <Card className={cn('mx-auto flex max-w-xl flex-col items-center px-6 py-10 text-center', className)}>
      <Icon aria-hidden className="size-8 text-muted-foreground" strokeWidth={1.5} />
      <PageHeading className="mt-4 font-semibold text-lg">{title}</PageHeading>
      <p className="mt-1 text-balance text-muted-foreground">{text}</p>
      {action && (
        <Button variant="outline" className="mt-5" onClick={onAction}>
          {action}
        </Button>
      )}
    </Card>
  )
}
