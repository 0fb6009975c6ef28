import { Link } from 'react-router'
import { isAndroidTerminal } from '@/core/shell/platform'
import { Button } from '@/ui/Button'

/** Android terminals differ in what they can do; whoever sets one up finds out here. */
export function HardwareCheckLink() {
  if (!isAndroidTerminal()) return null
  return (
    <Button asChild variant="outline" size="lg" className="mt-3 w-full">
      <Link to="/terminal/hardware">Hardware & capability check</Link>
    </Button>
  )
}
