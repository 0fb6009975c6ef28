import { templateFolder } from './db/template'

/** Makes the database that all test files copy before they start, or they would spend their time limits waiting for it. */
export default async function prepareTests(): Promise<void> {
  await templateFolder()
}
