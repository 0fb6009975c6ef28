/**
 * Scripts that browsers' extensions and in-app browsers inject turn page nodes into JSON, trip over the links that
 * React keeps on them, and so break insertions of ours. Those insertions succeed once the links are out of sight.
 */
const FRAMEWORK_KEYS = ['__reactFiber$', '__reactProps$', '__reactContainer$', '__reactEvents$']

/** An insertion must stay quick, also of a long table. */
const MAX_DESCENDANTS = 250

const MARKER = '__tilloraDomMutationHardened'

type Undo = () => void
// biome-ignore lint/suspicious/noExplicitAny: stands for any operation of a node
type NodeMethod = ((this: Node, ...args: any[]) => unknown) & { [MARKER]?: true }

export function isDomPatchCrash(error: unknown): boolean {
  if (!(error instanceof Error)) return false
  return (
    error.message.includes('Converting circular structure to JSON') &&
    `${error.message}\n${error.stack}`.includes(FRAMEWORK_KEYS[0]!)
  )
}

function hideFrameworkNodeKeys(node: Node): Undo[] {
  const hidden: Undo[] = []
  const visit = (target: Node) => {
    for (const key of Object.getOwnPropertyNames(target)) {
      if (!FRAMEWORK_KEYS.some((prefix) => key.startsWith(prefix))) continue
      const definition = Object.getOwnPropertyDescriptor(target, key)
      if (!definition?.enumerable || !definition.configurable) continue
      try {
        Object.defineProperty(target, key, { ...definition, enumerable: false })
        hidden.push(() => Object.defineProperty(target, key, definition))
      } catch {
        // The others may be enough for the second attempt.
      }
    }
  }
  visit(node)
  if (node instanceof Element || node instanceof DocumentFragment) {
    const descendants = document.createTreeWalker(node, NodeFilter.SHOW_ELEMENT)
    for (let count = 0; count < MAX_DESCENDANTS && descendants.nextNode(); count++) {
      visit(descendants.currentNode)
    }
  }
  return hidden
}

export function hardenNodeMethod(
  prototype: Node,
  name: 'appendChild' | 'insertBefore' | 'replaceChild',
): void {
  const original = prototype[name] as NodeMethod | undefined
  if (!original || original[MARKER]) return

  const hardened: NodeMethod = function (this: Node, ...args) {
    try {
      return original.apply(this, args)
    } catch (error) {
      if (!isDomPatchCrash(error)) throw error
      const hidden = args.flatMap((arg) => (arg instanceof Node ? hideFrameworkNodeKeys(arg) : []))
      try {
        return original.apply(this, args)
      } finally {
        for (const undo of hidden.reverse()) {
          try {
            undo()
          } catch {
            // A key that stays hidden harms nobody.
          }
        }
      }
    }
  }
  Object.defineProperty(hardened, MARKER, { value: true })
  Object.assign(prototype, { [name]: hardened })
}

export function hardenDomMutations(): void {
  if (typeof document === 'undefined') return
  for (const name of ['appendChild', 'insertBefore', 'replaceChild'] as const) {
    hardenNodeMethod(Node.prototype, name)
  }
}
