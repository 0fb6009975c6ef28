import { Section } from '@/ui/Section'
import SystemHealthPage from '../errors/SystemHealthPage'
import { WhenInSight } from './WhenInSight'

/** The page about the system's health, at the end of another. */
export const SystemHealthSection = () => (
  <Section title="System Health">
    {/* A list without an end would read all its rows at once. */}
    <WhenInSight className="-mx-4 flex max-h-[110rem] min-h-96 flex-col overflow-y-auto px-4">
      <SystemHealthPage embedded />
    </WhenInSight>
  </Section>
)
