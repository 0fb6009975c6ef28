/*
 * Announces customer accounts and the finance side, with a list of cards beside a dashboard
 * picture and a sample journal entry. The cards come from LAUNCH_CARDS and the journal lines from
 * SAMPLE_JOURNAL; both are imported content, and nothing is added up here. isDebit only picks the
 * colour, green for a debit and red otherwise, while the amount is shown as written.
 */
import { darkDashboardGlowUrl } from '@/core/site/brand'
import { Band } from '../../Band'
import { LAUNCH_CARDS, SAMPLE_JOURNAL } from '../../content/landing'
import { IconTile } from '../IconTile'

export function FinanceLaunchSection() {
  // From sm up the journal card lies over the lower left of the picture, and the wrapper's padding
  // lets it stick out there; on smaller screens it follows below with a margin. The picture's
  // width and height give the browser its 16:9 shape before the lazy load, so the layout doesn't
  // jump. Each account is a key, so a sample that names one twice would clash.
  return (
    <Band tone="white">
      <header className="mx-auto mb-12 grid max-w-3xl justify-items-center gap-4 text-center">
        <p className="rounded-full border px-3.5 py-1 font-semibold text-primary text-sm">✨ Just Launched</p>
        <h2 className="site-heading font-bold sm:text-4xl">
          Customer Accounts &
          <br />
          <span className="text-primary">Full Finance Integration</span>
        </h2>
        <p className="text-balance text-lg text-muted-foreground">
          Charge sales to patron accounts, send PDF statements and allocate payments. The double-entry ledger
          is posted by itself.
        </p>
      </header>
      <div className="grid items-center gap-12 lg:grid-cols-2">
        <ul className="grid gap-5">
          {LAUNCH_CARDS.map(({ icon, title, text, color }) => (
            <li key={title} className="flex gap-4">
              <IconTile icon={icon} color={color} />
              <div>
                <h3 className="font-semibold text-lg">{title}</h3>
                <p className="text-muted-foreground">{text}</p>
              </div>
            </li>
          ))}
        </ul>
        <div className="relative sm:pb-14 sm:pl-10">
          <img
            src={darkDashboardGlowUrl}
            alt="Finance dashboard"
            width={1920}
            height={1080}
            loading="lazy"
            className="h-auto w-full rounded-2xl shadow-xl"
          />
          <div className="rounded-xl border bg-background p-5 shadow-xl max-sm:mt-4 sm:absolute sm:bottom-0 sm:left-0">
            <h3 className="mb-3 font-semibold">Auto Journal Entry</h3>
            <dl className="grid gap-1.5 font-mono text-sm">
              {SAMPLE_JOURNAL.map(({ account, amount, isDebit }) => (
                <div key={account} className="flex flex-wrap justify-between gap-x-8">
                  <dt>{account}</dt>
                  <dd className={isDebit ? 'text-emerald-700' : 'text-rose-700'}>{amount}</dd>
                </div>
              ))}
            </dl>
          </div>
        </div>
      </div>
    </Band>
  )
}
