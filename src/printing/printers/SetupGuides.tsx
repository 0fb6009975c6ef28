import { TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/ui/Button'
import { CARD } from '@/ui/ground'
import { notify } from '@/ui/layers/toast'
import { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from '@/ui/page/Accordion'
import { useSave } from '@/ui/record/useSave'
import { QzState } from '../qz/QzState'
import { QZ_INSTALLERS } from '../qz/qzAddresses'
import { qzTrayService } from '../qz/qzTrayService'
import { connectionChoices } from './printerRecord'
import { HelpTable } from './RoutingHelp'

/** What is read once, by whoever installs printers. */
export function SetupGuides() {
  return (
    <Accordion type="multiple" className={`px-3 ${CARD}`}>
      <AccordionItem value="guide">
        <AccordionTrigger>Printer Setup Guide</AccordionTrigger>
        <AccordionContent className="grid gap-6 pt-1">
          <PrinterGuide />
        </AccordionContent>
      </AccordionItem>
      <AccordionItem value="qz">
        <AccordionTrigger>
          <span>
            Advanced: QZ Tray Print Agent{' '}
            <span className="block font-normal text-muted-foreground text-xs">
              Silent direct printing without browser dialogs
            </span>
          </span>
        </AccordionTrigger>
        <AccordionContent className="grid gap-6 pt-1">
          <QzGuide />
        </AccordionContent>
      </AccordionItem>
    </Accordion>
  )
}

const FIRST_STEPS = [
  ['Connect your printer', 'by USB cable, network cable or Wi-Fi to the terminal machine.'],
  ['Install printer drivers', 'from its maker: Epson, Star or Bixolon.'],
  ['Test from your OS', "with the operating system's own test page."],
  ['Add in Tillora', 'with "Add Printer", and choose the connection.'],
  ['Verify', 'with the "Test" button on the printer\'s card.'],
]

/** By connection. */
const GUIDES: Record<string, string[]> = {
  browser: [
    "The browser's print dialog, with any installed printer. Nothing to set up, and every browser can do it.",
    'Best for A4 report printers and basic receipts. Kitchen slips need another connection: nobody would answer the dialog.',
    'Make the thermal printer the default printer of the system.',
  ],
  usb: [
    "For a printer on the till's own cable. Plug it in and install it in the system before you add it.",
    'The till prints on it through the Windows app or QZ Tray, by the name that the system has for it.',
    'If it is not found, try another port or cable.',
  ],
  network_ip: [
    'Epson ePOS over the local network. Printer and terminal must be on the same one.',
    "The IP address stands on the printer's configuration page: hold Feed while you switch it on. The port is 9100 unless it says otherwise.",
    'It needs a printer with ePOS: TM-T88VI, TM-T82III, TM-m30II or T20III. Check the firewall as well.',
    'A till in Chrome or Edge asks once whether it may reach devices in the local network: press Allow.',
    'Safari and Firefox keep secure pages from printers in the network. On a computer, install the printer in the system and choose QZ Tray; on an iPad choose “Print dialog” in the Terminal Settings.',
  ],
  bluetooth: [
    'Pair the printer in the operating system first, then add it with this connection.',
    'It reaches about 10 metres.',
  ],
  qz_tray: [
    'A desktop application that leads from the browser to every printer of the system, without dialogs: thermal, A4 and label printers.',
    'Install it, restart the browser, scan in the "Add Printer" dialog, pick the printer and save.',
    'QZ Tray must keep running on the terminal.',
  ],
}

const RECOMMENDED = [
  ['Epson TM-T88VI', 'Receipt', 'Network / USB', 'Industry standard, fast, reliable'],
  ['Epson T20III', 'Receipt', 'USB / Network', 'Budget-friendly, good for small setups'],
  ['Epson TM-m30II', 'Receipt', 'Network / Bluetooth', 'Compact, supports Bluetooth'],
  ['Star TSP143IV', 'Receipt', 'Network / USB', 'Fast cutter, CloudPRNT support'],
  ['Star mC-Print3', 'Receipt', 'Network / USB', 'Modern design, multiple interfaces'],
  ['Bixolon SRP-350plusV', 'Receipt', 'USB / Network', 'Durable, high-speed'],
]

const TROUBLES = [
  [
    'Test print opens a browser dialog instead of printing directly',
    'That is how the Browser connection prints. Use USB, Network or QZ Tray to print directly.',
  ],
  [
    'USB printer not detected',
    'Check the cable and the port, and switch the printer on before you scan. Use Chrome or Edge.',
  ],
  [
    'Network printer not responding',
    'Check its IP address, that it is on the same network as the terminal, and the firewall.',
  ],
  [
    'QZ Tray says "Not Installed"',
    'Install QZ Tray, restart the browser, and keep QZ Tray running in the system tray.',
  ],
]

function Part({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="grid min-w-0 gap-2">
      <h4 className="font-semibold">{title}</h4>
      {children}
    </section>
  )
}

function PrinterGuide() {
  return (
    <>
      <Part title="Getting Started">
        <ol className="grid list-decimal gap-1.5 pl-5">
          {FIRST_STEPS.map(([lead, text]) => (
            <li key={lead}>
              <b className="font-semibold">{lead}</b> {text}
            </li>
          ))}
        </ol>
      </Part>
      <Part title="Connection Type Guides">
        <Accordion type="multiple">
          {connectionChoices().map(({ value, label }) => (
            <AccordionItem key={value} value={value}>
              <AccordionTrigger>{label}</AccordionTrigger>
              <AccordionContent>
                <ul className="grid max-w-prose list-disc gap-1.5 pl-5">
                  {GUIDES[value]?.map((text) => (
                    <li key={text}>{text}</li>
                  ))}
                </ul>
              </AccordionContent>
            </AccordionItem>
          ))}
        </Accordion>
      </Part>
      <Part title="Recommended Printers">
        <HelpTable head={['Model', 'Type', 'Best Connection', 'Notes']} rows={RECOMMENDED} />
      </Part>
      <Part title="Troubleshooting">
        <ul className="grid gap-3">
          {TROUBLES.map(([title, answer]) => (
            <li key={title} className="flex gap-2">
              <TriangleAlert aria-hidden className="mt-0.5 size-4 shrink-0 text-warning" />
              <div>
                <p className="font-medium">{title}</p>
                <p className="text-muted-foreground">{answer}</p>
              </div>
            </li>
          ))}
        </ul>
      </Part>
    </>
  )
}

function QzGuide() {
  const test = useSave(() => qzTrayService.askAgain(), {
    onSaved: (status) => notify.info(status === 'connected' ? 'QZ Tray connected!' : 'QZ Tray not detected'),
  })
  return (
    <>
      <p className="max-w-prose">
        QZ Tray is a free, open-source desktop application. It connects the browser to any installed printer,
        so that slips print silently and without dialogs.
      </p>
      <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
        <p>
          Status: <QzState />
        </p>
        <Button variant="outline" size="sm" disabled={test.isPending} onClick={() => test.mutate()}>
          Test Connection
        </Button>
      </div>
      <Part title="Download QZ Tray">
        <div className="flex flex-wrap gap-2">
          {QZ_INSTALLERS.map(({ label, href }) => (
            <Button key={label} asChild variant="outline" size="sm">
              <a href={href} target="_blank" rel="noreferrer">
                {label}
              </a>
            </Button>
          ))}
        </div>
      </Part>
      <Part title="After installing:">
        <ol className="grid list-decimal gap-1.5 pl-5">
          <li>Start QZ Tray. Its icon shows in the system tray.</li>
          <li>Restart the browser.</li>
          <li>Come back here and press "Test Connection".</li>
          <li>Add a printer with the QZ Tray connection, and scan.</li>
        </ol>
      </Part>
    </>
  )
}
