/*
 * Tries the requests that fall to its place among the sorted test files.
 */
import { tryBorders } from './borders'

tryBorders(import.meta.filename)
