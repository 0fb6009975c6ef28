import type { World } from './company'
import type { Goods } from './goods'

/** A part of the robot's day that can fail without the others. */
export interface Step {
  /** Where a failure is noted that kept it from finding anything out. */
  module: string
  play(world: World, goods: Goods): Promise<void>
}

export async function playSteps(world: World, goods: Goods, steps: readonly Step[]): Promise<void> {
  for (const { module, play } of steps) {
    try {
      await play(world, goods)
    } catch (error) {
      world.findings.fail(module, 'The robot gets to its end', error)
    }
  }
}
