import { utils, writeFile } from '@e965/xlsx'
import { drawReport } from '@/frame/output/drawReport'
import { generationTime } from '@/frame/output/paperLook'
import { money } from '@/shared/officeText'
import type { CentreReply } from '../app/appOperations'
import { type MemberEvent, statementLine } from './timeline'

type Member = Pick<CentreReply<'patron_360'>, 'patron' | 'profile' | 'wallet'>

const COLUMNS = [
  ['date', 'Date'],
  ['type', 'Type'],
  ['detail', 'Detail'],
  ['source', 'Source'],
  ['amount', 'Amount'],
] as const

const fileOf = ({ profile }: Member, ending: string) =>
  `member-history-${profile?.member_code ?? 'member'}.${ending}`

export function saveMemberExcel(member: Member, events: readonly MemberEvent[]): void {
  const lines = events.map(statementLine).map((line) => COLUMNS.map(([key]) => line[key]))
  const sheet = utils.aoa_to_sheet([COLUMNS.map(([, label]) => label), ...lines])
  const book = utils.book_new()
  // Excel keeps the name "History" for itself.
  utils.book_append_sheet(book, sheet, 'Member history')
  writeFile(book, fileOf(member, 'xlsx'))
}

export function saveMemberPdf(member: Member, events: readonly MemberEvent[], period: string): void {
  const { patron, profile, wallet } = member
  const paper = drawReport({
    meta: {
      title: `Member statement — ${patron.name ?? ''}`,
      subtitle: [
        profile?.member_code && `Member ${profile.member_code}`,
        `posted wallet ${money(wallet.postedBalanceCents / 100)}`,
      ]
        .filter(Boolean)
        .join(' · '),
      period,
      generatedAt: generationTime(),
    },
    parts: [
      {
        table: {
          columns: COLUMNS.map(([key, label]) => ({
            key,
            label,
            align: key === 'amount' ? 'right' : 'left',
          })),
          rows: events.map(statementLine),
        },
      },
    ],
  })
  paper.save(fileOf(member, 'pdf'))
}
