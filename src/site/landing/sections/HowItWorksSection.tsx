/*
 * Shows SETUP_STEPS as an ordered list of numbered cards. The big number is hidden from screen
 * readers, as the list already gives the order. The 4 in the heading is written by hand, so it has
 * to change along with the number of steps.
 */
import { Band, BandHeading } from '../../Band'
import { SETUP_STEPS } from '../../content/landing'

export function HowItWorksSection() {
  return (
    <Band tone="white" id="how-it-works">
      <BandHeading over="Simple Setup">Up and Running in 4 Steps</BandHeading>
      <ol className="grid gap-8 md:grid-cols-2 lg:grid-cols-4">
        {SETUP_STEPS.map(({ step, title, text }) => (
          <li key={step} className="grid content-start justify-items-center gap-3 text-center">
            <span
              aria-hidden
              className="grid size-18 place-items-center rounded-2xl bg-primary/12 font-bold text-3xl text-primary tabular-nums"
            >
              {step}
            </span>
            <h3 className="font-semibold text-lg">{title}</h3>
            <p className="text-muted-foreground">{text}</p>
          </li>
        ))}
      </ol>
    </Band>
  )
}
