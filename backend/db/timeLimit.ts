import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { Worker } from 'node:worker_threads'
import type { Extension, PGlite, PGliteOptions } from '@electric-sql/pglite'
import { MEMORY, withSharedMemory } from './sharedMemory'

/** The slowest page takes a second; this leaves room for a busy machine. */
export const STATEMENT_LIMIT_S = 20

/** Where the database finds the parts that it loads when they are needed, such as its procedural language. */
const LIBRARIES = '/pglite/lib/postgresql'

let program: WebAssembly.Module | undefined

function readProgram(): WebAssembly.Module {
  const main = createRequire(import.meta.url).resolve('@electric-sql/pglite')
  return new WebAssembly.Module(withSharedMemory(readFileSync(join(dirname(main), 'pglite.wasm'))))
}

type Instantiate = (
  imports: WebAssembly.Imports,
  done: (instance: WebAssembly.Instance, module: WebAssembly.Module) => unknown,
) => unknown

function shareLibraries(files: PGlite['Module']['FS']): void {
  for (const name of files.readdir(LIBRARIES)) {
    if (!name.endsWith('.so')) continue
    const path = `${LIBRARIES}/${name}`
    files.writeFile(path, withSharedMemory(Buffer.from(files.readFile(path))))
  }
}

/** Counts signs of life in `signs[0]`; `signs[1]` is above 0 while something may take as long as it needs. */
const WATCHER = `
  const { signs, memory, flags, limit } = require('node:worker_threads').workerData
  let last = 0
  let silentFor = 0
  setInterval(() => {
    const now = Atomics.load(signs, 0)
    silentFor = now === last && Atomics.load(signs, 1) === 0 ? silentFor + 1 : 0
    last = now
    if (silentFor < limit) return
    silentFor = 0
    for (const flag of flags) Atomics.store(memory, flag, 1)
  }, 1000)
`

/**
 * Ends statements that take too long. The embedded Postgres works in this thread, where no timer fires before a
 * statement has ended, that of its own `statement_timeout` neither. So a second thread watches, and sets the flags by
 * which a signal would cancel the statement.
 */
export function timeLimit(seconds: number) {
  program ??= readProgram()
  const memory = new WebAssembly.Memory(MEMORY)
  const words = new Int32Array(memory.buffer)
  const signs = new Int32Array(new SharedArrayBuffer(8))
  let flags: number[] = []
  let watcher: Worker | undefined
  let pulse: NodeJS.Timeout | undefined

  const extension: Extension = {
    name: 'time-limit',
    async setup(database, given: { instantiateWasm: Instantiate }) {
      const instantiateWasm: Instantiate = (imports, done) =>
        given.instantiateWasm(imports, (instance, module) => {
          const { QueryCancelPending, InterruptPending } = instance.exports as Record<
            string,
            WebAssembly.Global
          >
          flags = [QueryCancelPending!, InterruptPending!].map(({ value }) => value / words.BYTES_PER_ELEMENT)
          return done(instance, module)
        })
      const init = async () => shareLibraries((database as PGlite).Module.FS)
      return { emscriptenOpts: { ...given, wasmMemory: memory, instantiateWasm }, init }
    },
  }

  function giveSign(): void {
    Atomics.add(signs, 0, 1)
    // Nothing is running now: whatever else kept this thread, such as a debugger, must not end the next statement.
    Atomics.store(words, flags[0]!, 0)
  }

  return {
    /** What the database must be opened with. */
    options: { pgliteWasmModule: program, extensions: { timeLimit: extension } } satisfies PGliteOptions,
    start(): void {
      const workerData = { signs, memory: words, flags, limit: seconds }
      watcher = new Worker(WATCHER, { eval: true, execArgv: [], workerData })
      watcher.unref()
      pulse = setInterval(giveSign, 1000).unref()
    },
    /** Between many short statements no timer may fire, so each gives a sign before and after it. */
    async watch<T>(statement: () => Promise<T>): Promise<T> {
      giveSign()
      return statement().finally(giveSign)
    },
    /** For whole files of statements, such as make the data of a large test. */
    async withoutLimit<T>(work: () => Promise<T>): Promise<T> {
      Atomics.add(signs, 1, 1)
      try {
        return await work()
      } finally {
        Atomics.sub(signs, 1, 1)
      }
    },
    async stop(): Promise<void> {
      clearInterval(pulse)
      await watcher?.terminate()
    },
  }
}

export type TimeLimit = ReturnType<typeof timeLimit>
