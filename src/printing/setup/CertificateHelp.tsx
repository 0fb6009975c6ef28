/*
 * Holds the download buttons for the QZ Tray certificate and the instructions for installing it,
 * by script or by hand. Buttons and instructions are separate components, yet the text speaks of
 * the buttons as "above", so whoever places them must keep that order. Nothing here has state.
 */
import { Download } from 'lucide-react'
import { Button } from '@/ui/Button'
import { Alert } from '@/ui/page/Alert'
import { downloadCertificate } from './qzSetup'

/**
 * The instructions quote these button labels and the two installer file names word for word, so a
 * change here has to be made there as well. The download attribute asks the browser to save the
 * scripts and not to open them.
 */
export const CertificateLinks = () => (
  <div className="flex flex-wrap gap-2">
    <Button variant="outline" onClick={downloadCertificate}>
      <Download aria-hidden />
      Download Trust Cert
    </Button>
    <Button asChild variant="outline">
      <a href="/downloads/install-qz-cert.cmd" download>
        Windows one-click installer (.cmd)
      </a>
    </Button>
    <Button asChild variant="outline">
      <a href="/downloads/install-qz-cert.sh" download>
        macOS / Linux installer (.sh)
      </a>
    </Button>
  </div>
)

/**
 * These paths are only shown to the reader; no code here opens them. Each ends in the file name
 * that the manual steps tell the reader to copy.
 */
const MAC = '/Applications/QZ Tray.app/Contents/Resources/auth/override.crt'
const LINUX = '/opt/qz-tray/auth/override.crt'
/**
 * Each doubled backslash is an escape and shows as a single one.
 */
const WINDOWS = 'C:\\Program Files\\QZ Tray\\auth\\override.crt'

/**
 * Used by both alerts, so that they name the same places. JSX drops the line break between the
 * path and the note, so a note has to bring its own leading space. The long paths may break at any
 * character, or they would run out of a narrow dialog.
 */
const Folders = ({ windowsNote = '' }) => (
  <ul className="break-all">
    <li>
      Windows: {WINDOWS}
      {windowsNote}
    </li>
    <li>macOS: {MAC}</li>
    <li>Linux: {LINUX}</li>
  </ul>
)

/**
 * Shared by both numbered lists, so the one-click and the manual steps look alike.
 */
const STEPS = 'list-decimal space-y-1 pl-5'

/** How QZ Tray learns to print without asking each time. */
export const CertificateHelp = () => (
  <div className="grid gap-3">
    <Alert variant="destructive" role="note" title={'Needed to print offline (no "Allow" prompt)'}>
      <p>
        Install the Tillora trust certificate into QZ Tray's auth folder. Once installed, every print — online
        and offline — is silently approved. Required on every terminal, one time.
      </p>
      <p className="mt-2 font-medium">Easiest — one-click installer:</p>
      <ol className={STEPS}>
        <li>Click Windows one-click installer (.cmd) above to download it.</li>
        <li>
          Windows: open your Downloads folder and double-click install-qz-cert.cmd. Click Yes on the Windows
          UAC prompt. That's it — no PowerShell, no execution-policy issues.
          <br />
          macOS / Linux: in Terminal run <code>sudo bash install-qz-cert.sh</code>.
        </li>
        <li>
          The script downloads the cert, installs it into QZ Tray's auth folder, and restarts QZ Tray
          automatically.
        </li>
        <li>Sign in to Tillora once while online so this terminal caches its offline signing key.</li>
      </ol>
      <p className="mt-2 font-medium">Manual alternative:</p>
      <ol className={STEPS}>
        <li>Click Download Trust Cert to get override.crt.</li>
        <li>
          Copy it into QZ Tray's auth folder:
          <Folders windowsNote=" (must be run as admin)" />
        </li>
        <li>Right-click the QZ Tray tray icon → Exit, then relaunch QZ Tray.</li>
      </ol>
    </Alert>
    <Alert variant="warning" role="note" title={'Remove the "Invalid Signature" popup permanently'}>
      <p>
        Click Download Trust Cert above, then place the override.crt file into QZ Tray's auth folder and
        restart QZ Tray:
      </p>
      <Folders />
      <p>
        After restarting QZ Tray, no trust popup will appear on this PC again. As a quick alternative, tick
        "Remember this decision" on the popup and click Allow.
      </p>
    </Alert>
  </div>
)
