/*
 * Obtains a bot-check token and hands it to the parent through onVerify. Where the check is
 * required, the provider's script is loaded once for the page and draws its widget into the
 * container; elsewhere a fixed substitute token is reported at once and nothing is drawn. The
 * widget's id, kept in a ref, ties render, reset and remove together.
 */
import { type Ref, useEffect, useEffectEvent, useImperativeHandle, useRef } from 'react'
import { isDesktopShell } from './desktopShell'
import { showProblem } from './problem'
import { isProductionHost } from './publicOrigin'

const SCRIPT: string =
  import.meta.env.VITE_TURNSTILE_SCRIPT ?? 'https://challenges.cloudflare.com/turnstile/v0/api.js'
const SITE_KEY: string = import.meta.env.VITE_TURNSTILE_SITE_KEY ?? ''

/** The server decides what this is worth: a deployment that wants the check refuses it. */
const NOT_REQUIRED = 'not-required-here'

interface Turnstile {
  render(container: HTMLElement, options: Record<string, unknown>): string
  reset(widget: string): void
  remove(widget: string): void
}

declare global {
  interface Window {
    turnstile?: Turnstile
    onTurnstileLoad?: () => void
  }
}

/**
 * Both conditions must hold: a desktop shell never needs the check, nor does a host that
 * isProductionHost turns down.
 */
function isTurnstileRequired(): boolean {
  return !isDesktopShell() && isProductionHost(location.hostname)
}

export interface TurnstileHandle {
  /** Asks for a fresh challenge: a token counts once. */
  reset(): void
}

interface TurnstileWidgetProps {
  onVerify: (token: string) => void
  onExpire: () => void
  onError: () => void
  ref?: Ref<TurnstileHandle>
}

export function TurnstileWidget({ ref, ...props }: TurnstileWidgetProps) {
  const container = useRef<HTMLDivElement>(null)
  // Undefined while no widget stands, which turns reset and remove into no-ops.
  const widget = useRef<string>(undefined)
  const required = isTurnstileRequired()
  // The parent passes new arrow functions on each render. As effect events they stay current
  // without being dependencies; otherwise each render would remove and redraw the widget.
  const onVerify = useEffectEvent(props.onVerify)
  const onExpire = useEffectEvent(props.onExpire)
  const onError = useEffectEvent(props.onError)

  useImperativeHandle(ref, () => ({
    reset() {
      // The parent has just dropped its token, and without a provider nobody else would supply the
      // next one.
      if (!required) props.onVerify(NOT_REQUIRED)
      if (!widget.current) return
      try {
        window.turnstile?.reset(widget.current)
      } catch {
        // The provider has taken its widget away; the expiry that follows asks for a new one.
      }
    },
  }))

  useEffect(() => {
    if (!required) {
      console.info('[Turnstile] Non-production domain detected — bypassing')
      onVerify(NOT_REQUIRED)
      return
    }
    const remove = () => {
      if (widget.current) window.turnstile?.remove(widget.current)
      widget.current = undefined
    }
    const render = () => {
      // The script may finish loading after this form has gone, when the container is null.
      if (!container.current || !window.turnstile) return
      // An earlier widget goes first, so that the container never holds two.
      remove()
      widget.current = window.turnstile.render(container.current, {
        sitekey: SITE_KEY,
        callback: (token: string) => onVerify(token),
        'expired-callback': () => onExpire(),
        'error-callback': () => onError(),
        theme: 'auto',
        size: 'flexible',
        appearance: 'interaction-only',
        retry: 'auto',
        'retry-interval': 2000,
      })
    }
    loadProvider(render)
    return remove
  }, [required])

  return required ? <div ref={container} className="[&_iframe]:mb-4" /> : null
}

function loadProvider(render: () => void): void {
  if (window.turnstile) {
    render()
    return
  }
  // Set before looking for the script tag: if another form's script is still loading, its load
  // event then draws this newer form's widget.
  window.onTurnstileLoad = render
  if (document.querySelector('script[src*="turnstile"]')) return
  const script = document.createElement('script')
  script.src = `${SCRIPT}?onload=onTurnstileLoad`
  script.async = true
  script.onerror = () => {
    // Else the next form would wait for a script that never comes.
    script.remove()
    showProblem('The human verification could not be loaded.', {
      description: 'Check your internet connection, switch off blockers for this page, then reload it.',
      duration: Number.POSITIVE_INFINITY,
    })
  }
  document.head.append(script)
}
