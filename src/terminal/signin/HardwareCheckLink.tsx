import { Link } from 'react-router'
import { hasPage } from '@/core/routes/routes'
import { isAndroidTerminal } from '@/core/shell/platform'
import { Button } from '@/ui/Button'

const HARDWARE_PAGE = '/terminal/hardware'

/** Android terminals differ in what they can do; whoever sets one up finds out here. */
export function HardwareCheckLink() {
  if (!isAndroidTerminal() || !hasPage(HARDWARE_PAGE)) return null
  return (
    <Button asChild variant="outline" size="lg" className="mt-3 w-full">
      <Link to={HARDWARE_PAGE}>Hardware & capability check</Link>
    </Button>
  )
}
