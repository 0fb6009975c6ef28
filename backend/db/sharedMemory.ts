/** As the embedded database's program declares its memory, in pages of 64 kB. */
export const MEMORY = { initial: 2048, maximum: 32_768, shared: true }

const MAGIC_LENGTH = 8
const IMPORTS = 2
const MEMORY_IMPORT = Buffer.from('\x03env\x06memory\x02', 'latin1')
const HAS_MAXIMUM = 1
const SHARED = 2

/** Numbers are written in groups of seven bits, the lowest first; the last group has no eighth bit. */
function readNumber(program: Buffer, at: number): { value: number; end: number } {
  const byte = program[at]!
  if (byte < 128) return { value: byte, end: at + 1 }
  const { value, end } = readNumber(program, at + 1)
  return { value: value * 128 + (byte - 128), end }
}

const writeNumber = (value: number): number[] =>
  value < 128 ? [value] : [(value % 128) + 128, ...writeNumber(Math.floor(value / 128))]

/**
 * The same WebAssembly program, for a memory that other threads see too. A program says so beside the memory's name, and
 * then must also say how far it may grow.
 */
export function withSharedMemory(program: Buffer): Buffer {
  for (let at = MAGIC_LENGTH; at < program.length; ) {
    const { value: size, end: start } = readNumber(program, at + 1)
    const end = start + size
    if (program[at] === IMPORTS) {
      const limits = program.indexOf(MEMORY_IMPORT, start) + MEMORY_IMPORT.length
      if (limits < start + MEMORY_IMPORT.length || limits > end) break
      const minimum = readNumber(program, limits + 1)
      const isOpen = (program[limits]! & HAS_MAXIMUM) === 0
      const imports = Buffer.concat([
        program.subarray(start, limits),
        Buffer.from([HAS_MAXIMUM | SHARED]),
        program.subarray(limits + 1, minimum.end),
        Buffer.from(isOpen ? writeNumber(MEMORY.maximum) : []),
        program.subarray(minimum.end, end),
      ])
      const head = Buffer.from([IMPORTS, ...writeNumber(imports.length)])
      return Buffer.concat([program.subarray(0, at), head, imports, program.subarray(end)])
    }
    at = end
  }
  throw new Error('The embedded database declares its memory in a way that is not known here.')
}
