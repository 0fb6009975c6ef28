import { callServerFunction, type FunctionInput, type FunctionReply } from '@/core/serverFunctions'
import type { DemoBusinessType } from '@/shared/businessTypes'
import { isNoReply } from '@/shared/failures/failures'

type Request = Omit<FunctionInput<'seed-demo-data'>, 'run'>
export type DemoReply = FunctionReply<'seed-demo-data'>

const MOST_LOST_ANSWERS = 4
const PAUSE_MS = 1000

/**
 * Makes, renews or deletes a demonstration, in as many calls as it takes: the server works for a moment only, so that real
 * tills are served in between. They name one run, so a lost answer begins nothing anew.
 */
export async function carryOut(request: Request): Promise<DemoReply> {
  const run = crypto.randomUUID()
  let lost = 0
  for (;;) {
    try {
      const reply = await callServerFunction(
        'seed-demo-data',
        { ...request, run },
        { mustConfirm: true, fallback: 'Unknown error' },
      )
      if (reply.done) return reply
      lost = 0
    } catch (error) {
      lost += 1
      if (!isNoReply(error) || lost > MOST_LOST_ANSWERS) throw error
      await new Promise((resolve) => setTimeout(resolve, lost * PAUSE_MS))
    }
  }
}

/** Leads a newcomer through the demonstration once he is there. */
export const TOUR_PENDING = 'demo_tour_pending'

export const STEP_MS = 3000

const LAST = ['Creating patron loyalty records...', 'Posting financial entries...', 'Almost done...']
const SALES = 'Generating 30 days of sales data...'
const STOCK = 'Setting up stock & suppliers...'

/** Shown one after the other while a demonstration is made; the last one stays. */
export const DEMO_SEED_PROGRESS_STEPS: Record<DemoBusinessType, readonly string[]> = {
  restaurant: [
    'Setting up demo branches & terminals...',
    'Building POS departments & touchscreen menu...',
    'Adding menu items with food photos...',
    SALES,
    STOCK,
    'Creating patron loyalty records...',
    'Posting financial entries...',
    'Running readiness checks...',
  ],
  cafe: [
    'Setting up demo café branches...',
    'Adding coffee, pastry & light-meal items with photos...',
    SALES,
    STOCK,
    ...LAST,
  ],
  bar: [
    'Setting up demo bar branches...',
    'Adding drinks, cocktails & bar snacks with photos...',
    SALES,
    'Setting up stock & bottle deposits...',
    ...LAST,
  ],
  qsr: [
    'Setting up demo fast food branches...',
    'Adding combo meals, burgers & sides with photos...',
    SALES,
    STOCK,
    ...LAST,
  ],
  bakery: [
    'Setting up demo bakery branches...',
    'Adding breads, cakes & pastries with photos...',
    'Generating 30 days of production & sales...',
    'Setting up ingredients & suppliers...',
    ...LAST,
  ],
  food_truck: [
    'Setting up demo food truck...',
    'Adding street food items with photos...',
    SALES,
    STOCK,
    ...LAST,
  ],
  franchise: [
    'Setting up demo franchise branches...',
    'Adding standardised menu items with photos...',
    'Generating 30 days of multi-branch sales...',
    'Setting up centralised stock & suppliers...',
    ...LAST,
  ],
  retail: [
    'Setting up demo retail branches...',
    'Adding product catalogue with images...',
    SALES,
    STOCK,
    'Creating customer loyalty records...',
    'Posting financial entries...',
    'Almost done...',
  ],
  other: [
    'Setting up demo branches...',
    'Adding product catalogue with images...',
    SALES,
    STOCK,
    'Creating loyalty records...',
    'Posting financial entries...',
    'Almost done...',
  ],
}
