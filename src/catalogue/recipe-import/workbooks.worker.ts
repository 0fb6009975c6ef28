/*
 * Reads the posted files in a worker and answers each message with either the result or the fault
 * in words. One unreadable file fails the whole batch, since nothing is posted before all are
 * read.
 */
import { isCostingWorkbook } from './costingWorkbook'
import { isMenuWorkbook } from './menuWorkbook'
import { readRecipes } from './recipeWorkbooks'
import { readWorkbook } from './workbook'

const answer = (files: readonly Uint8Array[]) => {
  const workbooks = files.map(readWorkbook)
  return {
    data: readRecipes(workbooks),
    hasCosting: workbooks.some(isCostingWorkbook),
    hasMenu: workbooks.some(isMenuWorkbook),
  }
}

export type ReadWorkbooks = ReturnType<typeof answer>

self.onmessage = ({ data: files }: MessageEvent<Uint8Array[]>) => {
  try {
    self.postMessage({ read: answer(files) })
  } catch (error) {
    self.postMessage({ fault: error instanceof Error ? error.message : String(error) })
  }
}
