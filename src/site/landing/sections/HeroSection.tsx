import { Band } from '../../Band'

interface HeroSectionProps {
  onDemoOpen: () => void
  onWatchDemo: () => void
}

export function HeroSection(_props: HeroSectionProps) {
  return (
    <Band tone="navy">
      <h1 className="font-bold text-5xl">The Enterprise OS</h1>
    </Band>
  )
}
