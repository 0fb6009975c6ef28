import { Download, LoaderCircle, type LucideIcon, RefreshCw, ShieldCheck, TriangleAlert } from 'lucide-react'

export interface UpdatePhase {
  label: string
  Icon: LucideIcon
  /** The icon turns: something is going on. */
  spins?: boolean
}

const INSTALLING: UpdatePhase = { label: 'Installing update', Icon: LoaderCircle, spins: true }

const UPDATE_PHASE_LABELS: Record<string, UpdatePhase> = {
  checking: { label: 'Checking for updates', Icon: RefreshCw, spins: true },
  available: { label: 'Update available', Icon: Download },
  downloading: { label: 'Downloading update', Icon: LoaderCircle, spins: true },
  ready: { label: 'Ready to install', Icon: ShieldCheck },
  busy: { label: 'Update already running', Icon: LoaderCircle },
  installing: INSTALLING,
  complete: { label: 'Update complete', Icon: ShieldCheck },
  error: { label: 'Update problem', Icon: TriangleAlert },
}

/** A phase that this build doesn't know is drawn like an installation that stands still. */
export function updatePhase(phase = 'installing'): UpdatePhase {
  return UPDATE_PHASE_LABELS[phase] ?? { ...INSTALLING, spins: false }
}
