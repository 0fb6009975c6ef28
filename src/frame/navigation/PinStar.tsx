import { Star } from 'lucide-react'
import { SidebarAction } from '@/ui/page/SidebarMenu'

interface PinStarProps {
  title: string
  pressed: boolean
  onToggle: () => void
}

export function PinStar({ title, pressed, onToggle }: PinStarProps) {
  return (
    <SidebarAction aria-label={`Pin ${title}`} aria-pressed={pressed} onClick={onToggle}>
      <Star className={pressed ? 'fill-current' : undefined} />
    </SidebarAction>
  )
}
