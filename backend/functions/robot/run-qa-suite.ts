import { z } from 'zod'
import { serverFunction } from '../runtime/define'
import { look, type Outcome } from './checks'

/** Looks over the whole database and changes nothing. */
export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input: z.object({}),
  async ask({ read }): Promise<Outcome[]> {
    const outcomes: Outcome[] = []
    for await (const outcome of look(read)) outcomes.push(outcome)
    return outcomes
  },
  async run({ answer }) {
    const outcomes = answer as Outcome[]
    return {
      test_results: Object.fromEntries(
        outcomes.map(({ check: { key, name }, found, error }) => [
          key,
          error !== null
            ? { status: 'FAIL', details: `${name}: could not be looked at (${error})` }
            : {
                status: found === 'none' ? 'PASS' : 'FAIL',
                details: found === 'none' ? name : `${name}: ${found}`,
              },
        ]),
      ),
      defect_register: outcomes
        .filter(({ found, error }) => error === null && found !== 'none')
        .map(({ check: { severity, module, name }, found }) => ({
          severity,
          module,
          description: `${name}: ${found}`,
        })),
    }
  },
})
