const NAMES = ['data-testid', 'data-id', 'data-key']
/** Deep enough to tell most elements apart. */
const USUAL_STEPS = 6

/** Places of an element and of those around it, from the outside. */
function stepsTo(element: Element): string[] {
  const steps: string[] = []
  let at = element
  while (at.parentElement && at.tagName !== 'BODY') {
    const place = Array.prototype.indexOf.call(at.parentElement.children, at) + 1
    steps.unshift(`${at.localName}:nth-child(${place})`)
    at = at.parentElement
  }
  return steps
}

/**
 * A selector by which the device finds the element in its own page, of which this one is a copy. The device takes the first
 * element that fits, so one that would find another first goes on up to the whole path.
 */
export function buildRemoteSelector(element: Element): string {
  const findsIt = (selector: string) => element.ownerDocument.querySelector(selector) === element
  const name = NAMES.find((attribute) => element.getAttribute(attribute))
  const steps = stepsTo(element)
  const candidates = [
    element.id && `#${CSS.escape(element.id)}`,
    name && `[${name}="${CSS.escape(element.getAttribute(name)!)}"]`,
    steps.slice(-USUAL_STEPS).join('>'),
  ]
  const whole = steps.length > 0 ? `body>${steps.join('>')}` : element.localName
  return candidates.find((selector) => selector && findsIt(selector)) || whole
}
