import type { LucideIcon } from 'lucide-react'
import { useState } from 'react'
import { getThumbUrl } from '@/terminal/catalogue/productImageCache'
import { cn } from '@/ui/cn'
import { inkOf } from './tileColours'

interface DepartmentPictureProps {
  src: string | null
  /** In pixels, of the thumbnail. */
  size: 96 | 192
  icon: LucideIcon
  colour: string
  className?: string
}

/** A department's own picture or, without one that loads, its icon in its colour. */
export function DepartmentPicture({ src, size, icon: Icon, colour, className }: DepartmentPictureProps) {
  const [failed, setFailed] = useState<string | null>(null)
  const address = getThumbUrl(src, size)
  if (!address || failed === address) {
    return <Icon aria-hidden className={className} strokeWidth={1.75} style={{ color: inkOf(colour) }} />
  }
  return (
    <img
      src={address}
      alt=""
      decoding="async"
      className={cn('rounded-md object-cover', className)}
      onError={() => setFailed(address)}
    />
  )
}
