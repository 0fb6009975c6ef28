/*
 * Lets the user choose a test mode, starts the run and follows it to its summary. useRobotRun
 * holds the run, and its state decides what is seen: the choice of mode at first, RunView while it
 * is running or has a summary, and the choice again after New Test clears it. The mode
 * 'visual_sim' goes another way: it shows its own runner in the body and has no start button in
 * the footer. Either way onComplete tells the page that there is a new run to load.
 */
import { useQuery } from '@tanstack/react-query'
import { Bot, Play } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/Button'
import { RadioGroup, RadioItem } from '@/ui/fields/RadioGroup'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { Alert } from '@/ui/page/Alert'
import { Section } from '@/ui/page/Section'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { RunProgress, Tile } from '../RunProgress'
import { scoreColours } from '../RunSigns'
import { robotSeeding } from '../seeding'
import { SimulationDashboard } from '../simulation/SimulationDashboard'
import { useElapsed } from '../useElapsed'
import { VisualSimulationRunner } from '../visual/VisualSimulationRunner'
import { RunLog } from './RunLog'
import { ROBOT_TEST_MODES, type TestMode } from './testModes'
import { useRobotRun } from './useRobotRun'

interface RobotTestDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  /** A run has ended and is stored. */
  onComplete: () => void
}

export function RobotTestDialog({ open, onOpenChange, onComplete }: RobotTestDialogProps) {
  // Kept outside the run, so New Test comes back to the same choice. RunView reads it as well,
  // which works because the choice is off the screen as long as RunView is on it.
  const [mode, setMode] = useState<TestMode>('both')
  // Called here and not in RunView, since the run has to be startable before that view exists and
  // its failure readable after it has gone.
  const run = useRobotRun(onComplete)
  // A failure is shown only above the choice of modes, when the run is neither going on nor summed
  // up, so the user can start again from there.
  const { isRunning, summary, failure } = run
  // While a run is going on, requests to close, such as Escape or a click outside, are dropped. A
  // visual simulation is not part of this run and doesn't hold the dialog open by it. The
  // group-has-data-simulation classes hide the choice of modes as soon as something in the body
  // carries data-simulation.
  return (
    <Dialog open={open} onOpenChange={(next) => isRunning || onOpenChange(next)}>
      <DialogContent className="max-h-[90dvh] sm:max-w-4xl">
        <DialogHeader>
          <DialogTitle className="flex items-center gap-2">
            <Bot aria-hidden className="size-5" />
            Robot Test / System Audit
          </DialogTitle>
          <DialogDescription>
            Run automated tests to verify system health, data integrity, and workflow correctness.
          </DialogDescription>
        </DialogHeader>
        <DialogBody className="group/body grid content-start gap-4">
          {isRunning || summary ? (
            <RunView run={run} mode={mode} />
          ) : (
            <>
              {failure && (
                <Alert variant="destructive" title="Robot Test failed">
                  {failure}
                </Alert>
              )}
              {/* A simulation on the screen needs the room. */}
              <Section title="What would you like to test?" className="group-has-data-simulation/body:hidden">
                <RadioGroup
                  className="wrap-anywhere grid-cols-1"
                  value={mode}
                  onValueChange={(next) => setMode(next as TestMode)}
                >
                  {ROBOT_TEST_MODES.map(({ id, label, description, Icon }) => (
                    <RadioItem key={id} value={id} hint={description}>
                      <span className="flex items-center gap-1.5">
                        <Icon aria-hidden className="size-4 text-muted-foreground" />
                        {label}
                      </span>
                    </RadioItem>
                  ))}
                </RadioGroup>
              </Section>
              {mode !== 'db_test' && <OnlyReads />}
              {mode === 'visual_sim' && <VisualSimulationRunner onComplete={onComplete} />}
            </>
          )}
        </DialogBody>
        {summary ? (
          <DialogFooter>
            <Button variant="outline" onClick={run.clear}>
              New Test
            </Button>
            <Button onClick={() => onOpenChange(false)}>Close</Button>
          </DialogFooter>
        ) : (
          !isRunning &&
          mode !== 'visual_sim' && (
            <DialogFooter>
              <Button onClick={() => run.start(mode)}>
                <Play />
                Start Robot Test
              </Button>
            </DialogFooter>
          )
        )}
      </DialogContent>
    </Dialog>
  )
}

/**
 * A note shown in every mode but 'db_test', so that nobody expects trading from a run that only
 * looks.
 */
function OnlyReads() {
  const { data: isSeeding } = useQuery(robotSeeding)
  // Compares with false itself: while the setting is loading or could not be read it is undefined,
  // and the note would claim something not known.
  if (isSeeding !== false) return null
  return (
    <Alert title="Seeding is off" className="group-has-data-simulation/body:hidden">
      The robot only looks over what is there. With seeding it also trades through a day in a company of its
      own.
    </Alert>
  )
}

/**
 * Shows a run both while it goes on and once it has ended; the tiles join in when there is a
 * summary. The type is taken from useRobotRun, so the two can't drift apart.
 */
function RunView({ run, mode }: { run: ReturnType<typeof useRobotRun>; mode: TestMode }) {
  const { isRunning, phase, progress, summary, log, results } = run
  // This view appears when a run starts and goes when it is cleared, so the clock of a new run
  // doesn't carry on from the last one.
  const elapsed = useElapsed(isRunning)
  // The dashboard takes the module of the latest log entry as the active one, so it moves along
  // with the log. In 'db_test' a hint to the console stands in its place.
  return (
    <>
      <RunProgress isRunning={isRunning} elapsed={elapsed} progress={progress}>
        {isRunning ? `${phase}...` : '✅ Complete'}
      </RunProgress>
      {summary && (
        <dl className="grid grid-cols-2 gap-2 sm:grid-cols-4">
          <Tile label="Score" value={summary.score} className={scoreColours(summary.score).text} />
          <Tile label="Passed" value={summary.pass} />
          <Tile label="Failed" value={summary.fail} />
          <Tile label="Warnings" value={summary.warn} />
        </dl>
      )}
      <TabbedSections
        tabs={[
          {
            value: 'visual',
            label: 'Visual Simulation',
            content:
              mode === 'db_test' ? (
                <p className="rounded-md border px-4 py-8 text-center text-muted-foreground">
                  Visual simulation is available for Simulator and Both test modes.
                  <br />
                  Switch to Console Log to see DB audit results.
                </p>
              ) : (
                <SimulationDashboard
                  activeModule={log.at(-1)?.module ?? ''}
                  results={results}
                  isRunning={isRunning}
                />
              ),
          },
          {
            value: 'console',
            label: 'Console Log',
            content: <RunLog entries={log} isRunning={isRunning} />,
          },
        ]}
      />
    </>
  )
}
