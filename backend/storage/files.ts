import { randomUUID } from 'node:crypto'
import { readdirSync } from 'node:fs'
import { copyFile, mkdir, open, readFile, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import type { BackendContext } from '../context'

/**
 * Keeps the content of uploaded files. A file is called by the version in its row of `storage.objects`, never by
 * the name that its owner chose, so no name can lead out of the folder. It is complete before the row names it,
 * and overwriting makes a new one: who reads the old one reads it to its end.
 */
export interface FileStore {
  /** Gives the version by which the row names the file. What is too large to be held in memory comes in pieces. */
  write(content: Uint8Array | AsyncIterable<Uint8Array>): Promise<string>
  copy(version: string): Promise<string>
  /** Null when the file is gone. */
  read(version: string, start: number, end: number): Promise<ReadableStream | Uint8Array<ArrayBuffer> | null>
  remove(versions: string[]): Promise<void>
}

/** The demonstration company's files lie with the sources, and its rows call them by their names there. */
export const SEEDED_FILES = join(import.meta.dirname, '../seed/pictures')

const stores = new WeakMap<BackendContext, FileStore>()

/** The one store of a backend, for its storage addresses and its server functions. */
export function filesOf(context: BackendContext): FileStore {
  const store = stores.get(context) ?? withSeeded(context.filesDir ? inFolder(context.filesDir) : inMemory())
  stores.set(context, store)
  return store
}

function withSeeded(store: FileStore): FileStore {
  const seeded = new Set(readdirSync(SEEDED_FILES))
  const readSeeded = async (version: string) => new Uint8Array(await readFile(join(SEEDED_FILES, version)))
  return {
    ...store,
    copy: async (version) =>
      seeded.has(version) ? store.write(await readSeeded(version)) : store.copy(version),
    read: async (version, start, end) =>
      seeded.has(version)
        ? (await readSeeded(version)).subarray(start, end + 1)
        : store.read(version, start, end),
  }
}

export async function readPart(
  files: FileStore,
  version: string,
  begins: number,
  length: number,
): Promise<Uint8Array<ArrayBuffer> | null> {
  const content = await files.read(version, begins, begins + length - 1)
  return content && new Uint8Array(await new Response(content).arrayBuffer())
}

const piecesOf = (content: Uint8Array | AsyncIterable<Uint8Array>) =>
  content instanceof Uint8Array ? [content] : content

function inMemory(): FileStore {
  const files = new Map<string, Uint8Array<ArrayBuffer>>()
  const add = (content: Uint8Array<ArrayBuffer>) => {
    const version = randomUUID()
    files.set(version, content)
    return version
  }
  return {
    async write(content) {
      const pieces: Uint8Array[] = []
      for await (const piece of piecesOf(content)) pieces.push(piece)
      return add(new Uint8Array(Buffer.concat(pieces)))
    },
    copy: async (version) => add(files.get(version)!),
    read: async (version, start, end) => files.get(version)?.subarray(start, end + 1) ?? null,
    async remove(versions) {
      for (const version of versions) files.delete(version)
    },
  }
}

function inFolder(folder: string): FileStore {
  const pathOf = (version: string) => join(folder, version.slice(0, 2), version)

  async function complete(fill: (draft: string) => Promise<void>): Promise<string> {
    const version = randomUUID()
    const path = pathOf(version)
    const draft = `${path}.new`
    await mkdir(join(path, '..'), { recursive: true })
    try {
      await fill(draft)
      await rename(draft, path)
      return version
    } catch (error) {
      await rm(draft, { force: true })
      throw error
    }
  }

  return {
    write: (content) =>
      complete(async (draft) => {
        const file = await open(draft, 'w')
        try {
          // Each call goes on where the last one ended.
          for await (const piece of piecesOf(content)) await file.writeFile(piece)
          // The row that names the file may survive a power cut, so the file must too.
          await file.sync()
        } finally {
          await file.close()
        }
      }),
    copy: (version) => complete((draft) => copyFile(pathOf(version), draft)),
    async read(version, start, end) {
      const file = await open(pathOf(version)).catch((error: NodeJS.ErrnoException) => {
        if (error.code === 'ENOENT') return null
        throw error
      })
      return file && (Readable.toWeb(file.createReadStream({ start, end })) as ReadableStream)
    },
    async remove(versions) {
      await Promise.all(versions.map((version) => rm(pathOf(version), { force: true })))
    },
  }
}
