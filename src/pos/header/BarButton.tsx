import { LoaderCircle, type LucideIcon } from 'lucide-react'
import { useRef, useState } from 'react'
import { Button, type ButtonProps } from '@/ui/Button'
import { cn } from '@/ui/cn'

interface BarButtonProps extends Omit<ButtonProps, 'title' | 'children'> {
  icon: LucideIcon
  /** Says what it does, to those who point at it and to those who hear the screen. */
  title: string
}

export function BarButton({ icon: Icon, title, className, ...props }: BarButtonProps) {
  return (
    <Button
      variant="ghost"
      title={title}
      aria-label={title}
      className={cn('size-11 px-0 text-muted-foreground [&_svg]:size-5', className)}
      {...props}
    >
      <Icon aria-hidden />
    </Button>
  )
}

interface LongBarButtonProps extends Omit<BarButtonProps, 'onClick'> {
  /** While it runs. */
  runningTitle: string
  action: () => unknown
}

/** Runs once at a time, however often it is pressed. The action itself says how it went. */
export function LongBarButton({
  icon,
  title,
  runningTitle,
  action,
  className,
  ...props
}: LongBarButtonProps) {
  const hasBegun = useRef(false)
  const [isRunning, setIsRunning] = useState(false)

  async function run() {
    if (hasBegun.current) return
    hasBegun.current = true
    setIsRunning(true)
    try {
      await action()
    } catch (error) {
      console.error('[POSHeaderBar]', title, error)
    } finally {
      hasBegun.current = false
      setIsRunning(false)
    }
  }

  return (
    <BarButton
      icon={isRunning ? LoaderCircle : icon}
      title={isRunning ? runningTitle : title}
      disabled={isRunning}
      className={cn(className, isRunning && 'text-primary [&_svg]:animate-spin')}
      onClick={run}
      {...props}
    />
  )
}
