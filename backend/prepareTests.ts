import { templateFolder } from './db/template'

/**
 * Makes the database that all test files copy before they start, or they would spend their time limits waiting for it. Where the
 * schema has a mistake, its message is all that there is to say: Vitest would go on to print the files that it didn't run.
 */
export default async function prepareTests(): Promise<void> {
  await templateFolder().catch((error: Error) => {
    console.error(`\n${error.message}\n`)
    process.exit(1)
  })
}
