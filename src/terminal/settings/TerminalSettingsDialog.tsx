/*
 * Shows the settings of one device in a dialog, with a list of titles beside a scrolling column of
 * sections. Both columns are drawn from one array of parts, so a press on a title finds its
 * section by position. The controls here that get change pass what was picked through it: it first
 * asks for permission, then saves only the changed fields, and reports a failed save as a toast.
 * The printer cards and the offline catalogue also get the permission question itself, and so
 * share its answer. Branch, terminal and tenant may be missing, and are handed on as they come.
 */
import { type ReactNode, useRef } from 'react'
import { readSessionPart } from '@/device/posSessionCache'
import { saveTerminalSettings, type TerminalSettings } from '@/device/settings/terminalSettings'
import { useTerminalSettings } from '@/device/settings/useTerminalSettings'
import { TerminalPrinterCard } from '@/printing/setup/TerminalPrinterCard'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { Section } from '@/ui/page/Section'
import { LogLinks } from './LogLinks'
import { OfflineCatalogue } from './OfflineCatalogue'
import { GridSize, LockMode, SettingChoice, SettingSwitch } from './SettingControls'
import { DISPLAY_PROFILES, GRID_MODES, INPUT_MODES, RECEIPT_WIDTHS } from './settingChoices'
import { useDisplayProfile } from './useDisplayProfile'

export interface TerminalSettingsDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  /**
   * Goes to both printer cards and to the offline catalogue.
   */
  branchId?: string | null
  /**
   * Goes to the printer cards, and picks the session entry that tells whether the back office has
   * switched on scan-only mode.
   */
  terminalId?: string | null
  tenantId?: string | null
  /**
   * Whether somebody is there who may change them. It opens from the locked screen too, where a passer-by could else
   * switch off the question for the code.
   */
  allowChanges: () => Promise<boolean>
  /**
   * Handed to both printer cards, for receipt and kitchen alike.
   */
  onTestDrawer: () => Promise<void>
  onSetUpQz: () => void
  onOpenDiagnostics: () => void
  /** The customers' screen at this terminal, with its own heading; only where it has one. */
  displayCard?: ReactNode
}

/** What belongs to this device and not to the branch. */
export default function TerminalSettingsDialog({
  open,
  onOpenChange,
  ...settings
}: TerminalSettingsDialogProps) {
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="h-[92dvh] sm:max-w-5xl">
        <DialogHeader>
          <DialogTitle>Terminal Settings</DialogTitle>
          <DialogDescription>Saved on this device. Changes apply to this terminal only.</DialogDescription>
        </DialogHeader>
        <Settings {...settings} />
      </DialogContent>
    </Dialog>
  )
}

/**
 * One entry of the left list together with its section. The title is also the React key in both
 * columns, so two parts must not share one.
 */
interface Part {
  title: string
  /**
   * Drawn by Section only, so a note on a part with hasHeading would not appear.
   */
  note?: string
  /**
   * The content brings its own heading. It then gets a plain div instead of a Section, and the
   * title serves only the left list.
   */
  hasHeading?: true
  content: ReactNode
}

/**
 * Takes all that the dialog gets except open and onOpenChange, which stay with the frame around
 * it.
 */
function Settings(props: Omit<TerminalSettingsDialogProps, 'open' | 'onOpenChange'>) {
  const { branchId, terminalId, tenantId, displayCard, onTestDrawer, onSetUpQz } = props
  const settings = useTerminalSettings()
  // The saved choice is overridden with 'auto', so that the note under "Screen shape" tells what
  // detection finds even when a fixed shape is saved. A window of 1280 by 1024 gives 1.25, below
  // 1.5, and reads "square" though 'wide' may be chosen.
  const shape = useDisplayProfile({ ...settings, displayProfile: 'auto' })
  // A ref and not state: nothing on the screen depends on the answer, and mayChange must read the
  // newest value after its await, not the one of an earlier render.
  const isAllowed = useRef(false)
  // The scrolling column. Its direct children are counted by the buttons of the left list, so
  // nothing but the parts may be put into it.
  const list = useRef<HTMLDivElement>(null)

  /** Asked at the first change, and then not again until the dialog is closed. */
  async function mayChange() {
    // Once true, the right side is not run again. A refusal leaves false behind, so the next
    // change asks anew.
    isAllowed.current ||= await props.allowChanges()
    return isAllowed.current
  }

  // Takes only the fields that differ, such as one with the name of a switch, so that a control
  // needs to know nothing of the others.
  async function change(changes: Partial<TerminalSettings>) {
    // Permission comes before the save. A refusal ends here without a message, and nothing is
    // written.
    if (!(await mayChange())) return
    try {
      // Saving runs synchronously within the try, so whatever it throws becomes the toast below
      // and does not escape into the control.
      saveTerminalSettings(changes)
    } catch (error) {
      notify.error(`This device could not keep the setting: ${failureText(error)}`)
    }
  }

  // Spread into the controls, which thereby read the same settings and write through the same
  // guarded change.
  const control = { settings, onChange: change }
  // Shared by both printer cards, which differ only in their kind. With mayChange they can ask
  // through the same ref, so a yes given to a switch above counts for them too.
  const printer = { branchId, terminalId, mayChange, onTestDrawer, onSetUpQz }
  // The order here is the order on the screen. A part that doesn't apply may be null, undefined or
  // false and is dropped before anything is drawn.
  const parts: (Part | null | undefined | false)[] = [
    {
      title: 'Sign-in required after every sale',
      note: 'Controls when the waiter/cashier code prompt appears between sales.',
      content: <LockMode {...control} />,
    },
    {
      title: 'Scan-only mode',
      note: readSessionPart('terminal', terminalId)?.isScanOnly
        ? 'Switched on for this terminal in the back office.'
        : undefined,
      content: (
        <SettingSwitch {...control} name="scanOnly">
          Hide the product grid. Cashier adds items by scanning a barcode, entering a PLU, or searching by
          name — ideal for high-SKU retail (hardware, firearms, pharmacies).
        </SettingSwitch>
      ),
    },
    {
      title: 'Require client on every sale',
      content: (
        <SettingSwitch {...control} name="requireClient">
          Blocks payment until a client / debtor account is attached to the sale. Use for account-only
          outlets, trade counters, or firearms dealers where every transaction must be linked to a party.
        </SettingSwitch>
      ),
    },
    {
      title: 'Product grid layout',
      note: 'How products fit the touch screen — paginated mode avoids product-grid scrolling.',
      content: <SettingChoice {...control} name="gridMode" options={GRID_MODES} />,
    },
    {
      title: 'Grid size per page',
      note: 'Choose how many products fit on each POS page. Fewer columns and rows means bigger pictures — great for small touch screens. Leave on Auto to follow the screen shape and input mode above.',
      content: <GridSize {...control} />,
    },
    {
      title: 'Screen shape',
      note: `Tunes column count and tile proportions to your monitor. Auto: detected — currently ${shape}.`,
      content: <SettingChoice {...control} name="displayProfile" options={DISPLAY_PROFILES} />,
    },
    {
      title: 'Input device',
      note: 'Adjusts tile size and hit areas.',
      content: <SettingChoice {...control} name="inputMode" options={INPUT_MODES} />,
    },
    {
      title: 'Receipt paper width',
      note: 'Match this to the actual thermal printer on this terminal. If text wraps mid-line (e.g. dates breaking onto two lines), choose a narrower setting.',
      content: <SettingChoice {...control} name="receiptWidth" options={RECEIPT_WIDTHS} />,
    },
    {
      title: 'Receipt printer & cash drawer',
      content: <TerminalPrinterCard {...printer} kind="receipt" />,
    },
    { title: 'Kitchen / bar printer', content: <TerminalPrinterCard {...printer} kind="kitchen" /> },
    Boolean(displayCard) && { title: 'Customer display', hasHeading: true, content: displayCard },
    {
      title: 'Offline catalog',
      content: (
        <OfflineCatalogue {...control} branchId={branchId} tenantId={tenantId} mayChange={mayChange} />
      ),
    },
    {
      title: 'Terminal reports & logs',
      note: 'Every diagnostic this terminal records — auto-updater log, offline sync log, printer attempts, write-ahead journal and the local-vs-cloud reconciliation tool.',
      content: <LogLinks onOpenDiagnostics={props.onOpenDiagnostics} />,
    },
  ]
  // Both columns must run over this filtered array and not over parts. Without a customer display
  // "Offline catalog" moves from index 11 to 10, and its button has to look for child 10. Each
  // part therefore gives exactly one child of the column.
  const shown = parts.filter((part): part is Part => Boolean(part))

  return (
    <div className="flex min-h-0 flex-1 border-t">
      <nav aria-label="Settings" className="w-64 shrink-0 overflow-y-auto border-r p-2 max-md:hidden">
        {shown.map(({ title }, at) => (
          <Button
            key={title}
            variant="ghost"
            instantTouch={false}
            className="w-full justify-start whitespace-normal text-left font-normal leading-tight"
            onClick={() => list.current?.children[at]?.scrollIntoView()}
          >
            {title}
          </Button>
        ))}
      </nav>
      <div
        ref={list}
        className="min-w-0 flex-1 divide-y overflow-y-auto overscroll-contain px-4 *:py-5 sm:px-6"
      >
        {shown.map(({ title, note, hasHeading, content }) =>
          hasHeading ? (
            <div key={title}>{content}</div>
          ) : (
            <Section key={title} title={title} note={note}>
              {content}
            </Section>
          ),
        )}
      </div>
    </div>
  )
}
