import SystemHealthPage from '../errors/SystemHealthPage'
import { WhenInSight } from './WhenInSight'

/** The page about the system's health, at the end of another. A list without an end would read all its rows at once. */
export const SystemHealthSection = () => (
  <WhenInSight className="-mx-4 flex max-h-[110rem] min-h-96 flex-col overflow-y-auto px-4">
    <SystemHealthPage embedded />
  </WhenInSight>
)
