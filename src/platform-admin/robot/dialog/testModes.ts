/*
 * Lists the modes of a run with the texts and icon that present them. runRobotTest finds its label
 * here by id, so a mode without a row would be logged as undefined.
 */
import { Cpu, Database, Layers, type LucideIcon, MonitorPlay } from 'lucide-react'

/**
 * A mode added here also enters DialogMode, and runRobotTest would run both parts for it unless
 * told otherwise.
 */
export type TestMode = 'visual_sim' | 'db_test' | 'simulator' | 'both'

interface ModeRow {
  id: TestMode
  label: string
  description: string
  Icon: LucideIcon
}

export const ROBOT_TEST_MODES: readonly ModeRow[] = [
  {
    id: 'visual_sim',
    label: 'Visual Simulation',
    description:
      'Full human-like step-by-step visual testing — navigates every screen, tests workflows, generates audit report with defects & gaps',
    Icon: MonitorPlay,
  },
  {
    id: 'db_test',
    label: 'DB Test',
    description: 'Schema, data integrity, GL balance, VAT, RLS, journal audit',
    Icon: Database,
  },
  {
    id: 'simulator',
    label: 'Simulator Test',
    description: 'Full lifecycle: client→branch→products→sales→transfers→kitchen→support→floor plan',
    Icon: Cpu,
  },
  {
    id: 'both',
    label: 'Both (DB + Simulator)',
    description: 'DB audit + full simulator — most thorough',
    Icon: Layers,
  },
]
