import { Progress } from '@/ui/figures/Progress'
import { CHALLENGE_TEXTS, type Challenge } from './liveness'

interface LivenessBoxProps {
  challenge: Challenge
  note: string
  isPassed?: boolean
  /** From 0 to 1, while the check runs. */
  progress?: number
}

export function LivenessBox({ challenge, note, isPassed, progress }: LivenessBoxProps) {
  return (
    <div className="grid gap-1">
      <p className="font-medium">
        {isPassed ? 'Liveness verified ✓' : `Liveness check: ${CHALLENGE_TEXTS[challenge]}`}
      </p>
      <p className="text-muted-foreground text-xs">{note}</p>
      {/* It has its place from the start: the button below must not move. */}
      <div className="h-2">
        {progress !== undefined && <Progress label="Liveness check" value={progress} max={1} />}
      </div>
    </div>
  )
}
