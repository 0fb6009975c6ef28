import { vi } from 'vitest'

/*
 * Stands in for the module that limits how long a cashier waits: on a busy machine a test's backend must not look like a
 * line that hangs. Mocked as `vi.mock('@/core/connectivity/patience', () => import('@/testing/patientCashier'))`.
 */

const real = await vi.importActual<typeof import('@/core/connectivity/patience')>(
  '@/core/connectivity/patience',
)

/** For tests of a line that does hang. */
export const cashier = { isPatient: true }

export const isLineHanging = () => !cashier.isPatient && real.isLineHanging()

export const answerInTime = <Answer>(asking: Promise<Answer>): Promise<Answer> =>
  cashier.isPatient ? asking : real.answerInTime(asking)
