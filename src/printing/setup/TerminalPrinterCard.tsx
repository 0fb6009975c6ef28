/*
 * Draws the form that gives a till its receipt or kitchen printer, and lets a printer be tried
 * before it is saved. The form is put together at each render: the printer in use now, overlaid
 * with what the user has touched, its name then matched against the printers found on this device.
 * Save and Test print check that form with problemOf and turn it into a printer with
 * chosenPrinter, for choosePrinter or testPrinter. After a save the touched values are dropped, so
 * the form follows the stored printer again.
 */
import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useEffect, useId, useState } from 'react'
import { isAndroidTerminal, isAppleTouchDevice } from '@/core/shell/platform'
import { messageOf } from '@/shared/failures/causes'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { RadioGroup, RadioItem } from '@/ui/fields/RadioGroup'
import { State } from '@/ui/figures/State'
import { notify } from '@/ui/layers/toast'
import { Skeleton } from '@/ui/page/Skeleton'
import { refreshBranchPrinters } from '../kitchen/terminalProxyPrinters'
import { choosePrinter, ownPrinter, type PrinterUse } from '../printerChoice'
import { printTestPage } from '../receipts/testPage'
import { testPrinter } from '../testPrinter'
import { terminalTestSlip } from '../testSlips'
import { askForNetwork, canReachNetwork } from '../transports/localNetwork'
import {
  devicePrinters,
  type Found,
  hasNativePrinters,
  nextStep,
  type PrinterMode,
  requestPrinterPermission,
} from './foundPrinters'
import {
  chosenPrinter,
  formOf,
  modeOfDevice,
  type PrinterForm,
  problemOf,
  selectedPrinter,
} from './printerForm'
import { useTerminalPrinter } from './useTerminalPrinter'

export interface TerminalPrinterCardProps {
  kind: 'receipt' | 'kitchen'
  branchId?: string | null
  terminalId?: string | null
  /** Asked before a choice is saved. Trying a printer is free to everybody. */
  mayChange: () => Promise<boolean>
  /** Opens the cash drawer and says how that went. */
  onTestDrawer: () => Promise<void>
  /**
   * Offered in the list only when QZ Tray was found offline, the one case in which nextStep sets
   * needsQz.
   */
  onSetUpQz: () => void
}

const USES: Record<TerminalPrinterCardProps['kind'], PrinterUse> = {
  receipt: 'thermal_slip',
  kitchen: 'kitchen',
}

/**
 * The text in slips opens the sentences of tellSaved, as in "Kitchen slips will use this printer
 * from now on.", so it has to be a plural with a capital.
 */
const TEXTS = {
  receipt: {
    what: 'Assign a receipt printer to this terminal. The cash drawer pulse uses the same printer.',
    slips: 'Receipts and cash-drawer kicks',
    footer: (
      <>
        Cash drawer not opening? It pulses via the cable plugged into <strong>this</strong> receipt printer
        (RJ11/RJ12). Save the printer above, then hit <em>Test drawer</em>.
      </>
    ),
  },
  kitchen: {
    what: 'Assign the kitchen / bar slip printer for this terminal. Kitchen tickets routed by station fall back to this printer.',
    slips: 'Kitchen slips',
    footer: (
      <>
        Kitchen tickets routed to a station fall back to this printer when no station-specific printer is set.
        For per-station printers (grill / bar / pizza), use back-office <em>Printers</em>.
      </>
    ),
  },
}

/** Looks for printers as soon as it is opened, so that whoever has just unpacked one finds it chosen already. */
export function TerminalPrinterCard({ kind, branchId, terminalId, ...card }: TerminalPrinterCardProps) {
  const use = USES[kind]
  const { what, slips, footer } = TEXTS[kind]
  const current = useTerminalPrinter({ use, branchId, terminalId })
  // Holds only the fields that the user has changed. A field that is absent keeps following the
  // stored printer, even if that changes while the card is open.
  const [touched, setTouched] = useState<Partial<PrinterForm>>({})
  const [running, setRunning] = useState<'save' | 'print' | 'drawer' | null>(null)
  const offered = modes(kind)
  const known = { ...formOf(current), ...touched }
  // The mode from formOf may not be on offer: a kitchen card on an iPad without a stored printer
  // starts at 'dialog', but its list holds just 'network'. The first offer then steps in, before
  // useFound needs the mode. No branch of modes returns an empty list, so [0] exists.
  if (!offered.some(({ mode }) => mode === known.mode)) known.mode = offered[0]!.mode
  const isBlocked = offered.some(({ mode, isBlocked }) => isBlocked && mode === known.mode)
  const { found, isLooking, lookAgain } = useFound(known.mode)
  // A dialog has one main action, and most terminals have no kitchen printer of their own.
  const isMain = kind === 'receipt'
  // A repeated search keeps the old list on screen. Only the first one holds back Save and Test
  // print, because until then the name hasn't been matched against this device.
  const isFirstLook = isLooking && !found
  // Worked out at each render and not written into touched. With nothing stored and PDF and Epson
  // found, Epson being the default, the name is Epson. In network mode a cached list can fill in a
  // name too, which problemOf and chosenPrinter ignore.
  const form = { ...known, name: selectedPrinter(known.name, found?.printers ?? []) }

  useEffect(() => {
    // Without a line the till's own list stands.
    if (branchId) refreshBranchPrinters(branchId).catch(() => {})
  }, [branchId])

  const change = (changes: Partial<PrinterForm>) => setTouched((before) => ({ ...before, ...changes }))

  // The work has to report its own failures, as save does: the reset after it runs only when it
  // resolves.
  async function run(what: NonNullable<typeof running>, work: () => Promise<void>) {
    setRunning(what)
    await work()
    setRunning(null)
  }

  // Checks before it asks, so nobody is asked to allow an incomplete form. A refusal by mayChange
  // ends it without a message from here. What choosePrinter throws is told as not saved, while a
  // problem that it returns still counts as saved on this terminal.
  async function save() {
    const missing = branchId ? problemOf(form) : 'No branch selected'
    if (missing) return void notify.error(missing)
    if (!(await card.mayChange())) return
    try {
      const { problem } = await choosePrinter(use, chosenPrinter(form))
      // Comes after the choice has been stored, so a failed save leaves the user's input in the
      // form for another try.
      setTouched({})
      tellSaved(slips, problem)
    } catch (error) {
      notify.error(`Printer not saved: ${failureText(error)}`)
    }
  }

  // Tries the form as it stands, saved or not, and so needs neither a branch nor mayChange. The
  // print dialog has its own test page and ends there, without a message about success.
  async function test() {
    const missing = problemOf(form)
    if (missing) return void notify.error(missing)
    if (form.mode === 'dialog') return printTestPage('Print dialog', 'Generic')
    if (form.mode === 'network') await askForNetwork(form.ipAddress)
    const { id: _, ...printer } = ownPrinter(use, chosenPrinter(form))
    const slip = terminalTestSlip({ isNetwork: form.mode === 'network' })
    const result = await testPrinter(printer, slip)
    if (result.printed) notify.success('Test sent to printer')
    else notify.error(`Test print failed: ${result.problem}`)
  }

  return (
    <div className="grid gap-4">
      <p className="text-control text-muted-foreground">
        {what}
        {current && (
          <span className="mt-1 block text-foreground">
            Current: {current.qz_printer_name || current.name}
          </span>
        )}
      </p>
      <RadioGroup
        aria-label="Connection"
        className="sm:grid-cols-2"
        value={form.mode}
        onValueChange={(mode) => change({ mode: mode as PrinterMode, name: '' })}
      >
        {offered.map(({ mode, label, hint, isBlocked }) => (
          <RadioItem key={mode} value={mode} hint={hint} disabled={isBlocked}>
            {label}
          </RadioItem>
        ))}
      </RadioGroup>
      {form.mode === 'dialog' || isBlocked ? null : form.mode === 'network' ? (
        <div className="grid gap-3 sm:grid-cols-[2fr_1fr]">
          <Field label="Printer IP">
            {(aria) => (
              <Input
                {...aria}
                placeholder="192.168.1.50"
                value={form.ipAddress}
                onValueChange={(text) => change({ ipAddress: text.trim() })}
              />
            )}
          </Field>
          <Field label="Port">
            {(aria) => (
              <Input
                {...aria}
                inputMode="numeric"
                placeholder="9100"
                value={form.port}
                onValueChange={(port) => change({ port })}
              />
            )}
          </Field>
        </div>
      ) : (
        <FoundPrinters
          found={found}
          isLooking={isLooking}
          chosen={form.name}
          onChoose={(name) => change({ name })}
          isMain={isMain}
          onSetUpQz={card.onSetUpQz}
        >
          <Button variant="outline" disabled={isLooking} onClick={lookAgain}>
            {lookText(form.mode, isLooking)}
          </Button>
        </FoundPrinters>
      )}
      {isBlocked && kind === 'kitchen' && (
        <p>
          Kitchen slips of this till come out at whichever other till of the branch reaches their printer.
        </p>
      )}
      <div className="flex flex-wrap gap-2">
        <Button
          variant={isMain && !problemOf(form) ? 'default' : 'outline'}
          disabled={running === 'save' || isFirstLook || isBlocked}
          onClick={() => run('save', save)}
        >
          Save & use on this terminal
        </Button>
        <Button
          variant="outline"
          disabled={running !== null || isFirstLook || isBlocked}
          onClick={() => run('print', test)}
        >
          {running === 'print' ? 'Printing…' : 'Test print'}
        </Button>
        {kind === 'receipt' && form.mode !== 'dialog' && (
          <Button
            variant="outline"
            disabled={running !== null}
            onClick={() => run('drawer', card.onTestDrawer)}
          >
            Test drawer
          </Button>
        )}
      </div>
      {form.mode !== 'dialog' && <p className="text-muted-foreground text-sm">{footer}</p>}
    </div>
  )
}

/**
 * Each outcome here is a success on this terminal; they differ in what became of the cloud save.
 * Being offline is judged before the problem itself, so a save that failed for want of a
 * connection reads as a delay and not as a rejection.
 */
function tellSaved(slips: string, problem: unknown): void {
  if (!problem) {
    notify.success('Printer assigned to this terminal', {
      description: `${slips} will use this printer from now on.`,
    })
  } else if (!navigator.onLine) {
    notify.success('Printer saved on this terminal', {
      description: `${slips} will work offline on this PC. The back office hears of it once there is a connection.`,
    })
  } else {
    notify.warning('Printer saved locally only', {
      description: /row-level security/i.test(messageOf(problem))
        ? 'Your user is not assigned to this branch in the back-office, so cloud save was rejected. Ask an admin to add you to this branch under Users & Roles. The printer still works on this terminal.'
        : `Cloud save failed: ${failureText(problem, 'unknown')} This terminal will still use it.`,
    })
  }
}

interface Mode {
  mode: PrinterMode
  label: string
  hint: string
  /** Its hint says why. */
  isBlocked?: boolean
}

/**
 * The ways to print that fit this device, in the order in which they are shown. The shell is
 * looked at before the browser, so the network is not blocked on Android or with native printers.
 * In a desktop browser a receipt card gets QZ Tray, network and dialog, and a kitchen card the
 * first two.
 */
function modes(kind: TerminalPrinterCardProps['kind']): Mode[] {
  // Built anew in each call, so the block and the hint that may be set on it below don't stick.
  const network: Mode = {
    mode: 'network',
    label: 'Network (IP)',
    hint: 'Epson/Star LAN printers, port 9100.',
  }
  const qz: Mode = {
    mode: 'qz',
    label: 'QZ Tray',
    hint: 'Browser/web build — requires QZ Tray installed.',
  }
  // Has to come before hasNativePrinters, which is true on Android as well: the other way round
  // Android would be offered the Windows printer and QZ Tray.
  if (isAndroidTerminal()) {
    const hint = 'Paired Bluetooth or attached USB printer. Recommended.'
    return [{ mode: 'native', label: 'Android printer', hint }, network]
  }
  if (hasNativePrinters()) {
    const hint = 'Direct USB / installed Windows printer. Recommended.'
    return [{ mode: 'native', label: 'Windows (USB) — no QZ', hint }, qz, network]
  }
  // A blocked network stays in the list, disabled, so its hint can be read. For a kitchen card on
  // an iPad it is the only offer, and the card then shows the note about other tills in place of
  // the fields.
  if (!canReachNetwork()) {
    network.isBlocked = true
    network.hint =
      'This browser keeps secure pages from printers in the network. Chrome and Edge on a computer reach them.'
  }
  const isApple = isAppleTouchDevice()
  const dialog: Mode = {
    mode: 'dialog',
    label: 'Print dialog',
    hint: isApple
      ? 'AirPrint printers. The only way on an iPad or iPhone; it opens no cash drawer.'
      : 'Any printer of this device. Asks at each receipt, and opens no cash drawer.',
  }
  // Nobody stands at the kitchen's printer to answer a dialog.
  const dialogs = kind === 'receipt' ? [dialog] : []
  return isApple ? [...dialogs, network] : [qz, network, ...dialogs]
}

/**
 * Called for 'native' and 'qz' only, the modes that show a list. The texts of nextStep quote these
 * labels, so both have to change together.
 */
function lookText(mode: PrinterMode, isLooking: boolean): string {
  if (mode === 'qz') return isLooking ? 'Connecting…' : 'Detect printers'
  if (isLooking) return 'Loading…'
  return isAndroidTerminal() ? 'Refresh Android printers' : 'Refresh Windows printers'
}

/** Both cards of a terminal look at the same time, and share what is found. */
function useFound(mode: PrinterMode) {
  const hasList = mode === 'native' || mode === 'qz'
  // A hook can't be skipped, so for 'network' and 'dialog' the query is merely disabled. It still
  // needs a valid key, which modeOfDevice gives, and a list already cached under that key can come
  // back as data.
  const { data, isFetching, refetch } = useQuery({
    ...devicePrinters(hasList ? mode : modeOfDevice()),
    enabled: hasList,
  })
  return {
    found: data,
    isLooking: isFetching,
    // The order matters: a list fetched before the permission is given could lack the printers.
    // Off Android the first step does nothing.
    async lookAgain() {
      await requestPrinterPermission()
      await refetch()
    },
  }
}

/**
 * An undefined found means that no answer has come yet and gives a skeleton. A Found with an empty
 * list is an answer, and leads to the advice of nextStep.
 */
interface FoundPrintersProps {
  found: Found | undefined
  isLooking: boolean
  chosen: string
  onChoose: (name: string) => void
  isMain: boolean
  onSetUpQz: () => void
  /** The button that looks again. */
  children: ReactNode
}

function FoundPrinters({
  found,
  isLooking,
  chosen,
  onChoose,
  isMain,
  onSetUpQz,
  children,
}: FoundPrintersProps) {
  // Two cards can list the same printers on one page, where ids made of the names alone would
  // occur twice.
  const id = useId()
  if (!found) {
    return (
      <div className="grid justify-items-start gap-3">
        {children}
        <Skeleton className="h-28 w-full" />
      </div>
    )
  }
  // Advice waits until the search is over, since an empty list may be about to fill.
  const step = found.printers.length === 0 && !isLooking ? nextStep(found) : null
  return (
    <div className="grid gap-3">
      <div className="flex flex-wrap items-center gap-3 text-control">
        {children}
        <State needs={found.qz && found.qz !== 'connected' ? 'now' : undefined}>{stateText(found)}</State>
      </div>
      {step && (
        <div role="status" className="grid justify-items-start gap-2">
          <p>{step.text}</p>
          {step.needsQz && (
            <Button variant={isMain ? 'default' : 'outline'} onClick={onSetUpQz}>
              Set up QZ Tray
            </Button>
          )}
        </div>
      )}
      {found.printers.length > 0 && (
        <RadioGroup
          aria-label="Printer"
          className="max-h-64 gap-0 overflow-y-auto rounded-md bg-muted px-3 py-1"
          value={chosen}
          onValueChange={onChoose}
        >
          {found.printers.map(({ name, displayName, isDefault }) => (
            <RadioItem key={name} id={`${id}-${name}`} value={name} hint={isDefault ? 'default' : undefined}>
              {displayName}
            </RadioItem>
          ))}
        </RadioGroup>
      )}
    </div>
  )
}

/**
 * Only a search over QZ Tray sets qz, so without it the list is the native one. 'offline' and
 * 'blocked' read alike here; nextStep tells them apart.
 */
function stateText({ qz }: Found): string {
  if (!qz) return isAndroidTerminal() ? 'Native bridge ready' : 'Desktop spooler ready'
  return qz === 'connected' ? 'QZ Tray connected' : 'QZ Tray not running'
}
