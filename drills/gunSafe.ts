/*
 * Plays the people who keep a branch's firearm registers, and checks what the registers say after
 * them. A caller hands in a query function and a source of chance, and gets back deeds for a
 * store: `keep` for ordinary work, `returnDay` to hand in the day's return, `close` to finish what
 * is open and add it up. Deeds go through the registers' own client functions, and what they share
 * is in the database.
 */
import { randomUUID } from 'node:crypto'
import { expect } from 'vitest'
import { generateCfrReturn } from '@/clients/firearms/cfrReturns'
import {
  type EntryValues,
  entrySchema,
  generateEntries,
  openMattersQuery,
  type RegisterEntry,
  type RegisterType,
  registerCheckQuery,
  type Store,
  saveEntry,
  toEntryForm,
} from '@/clients/firearms/registers'
import { sastDateString } from '@/shared/tradingDay'
import { toForm } from '@/ui/record/formValues'
import type { Random } from './random'

type Rows = <Found>(text: string, ...params: unknown[]) => Promise<Found[]>

const TYPE: RegisterType = 'stock_firearms'

/** What a person types, on a form that begins with what is known. */
const typed = (
  type: RegisterType,
  known: Partial<RegisterEntry>,
  more: Partial<EntryValues> & { correction_reason?: string },
) => {
  // What is known fills the form first, so a field in `more` wins over it. A new id comes with
  // each call: saving one result twice is a repeat, while calling twice makes two entries.
  const schema = entrySchema(type)
  const values = { ...toForm(schema, toEntryForm(known)), ...more } as EntryValues
  return { id: randomUUID(), isNew: true, values, changes: values, seen: {} }
}

/** The register of what carries serial numbers, kept by people who are at it together and hear no answers. */
export function openGunSafe(rows: Rows, random: Random) {
  const today = sastDateString()

  async function nameBuyer(store: Store) {
    const { movements } = await openMattersQuery(store.branchId).queryFn()
    const movement = random.pick(movements)
    // False tells the loops of `returnDay` and `close` that nothing is left to name, which is what
    // ends them.
    if (!movement) return false
    const type = movement.register_type
    const entry = typed(type, movement, {
      entry_date: movement.happened_on,
      party_full_names: 'Thandi',
      party_id_number: '9202204720082',
    })
    const save = () => saveEntry(store, type, { source_event_id: movement.source_event_id })(entry)
    // The answer of the first was lost.
    const [first, second] = [await save(), await save()]
    // Both saves carry the same id, so the second has to find the first one's row and not add
    // another.
    expect(second.entry_seq).toBe(first.entry_seq)
    return true
  }

  async function correct(store: Store) {
    const standing = await rows<RegisterEntry>(
      `select *, entry_date::text as entry_date from fc_register_entries as entry
       where branch_id = $1 and register_type = $2
         and not exists (select from fc_register_entries where supersedes_entry_id = entry.id)
       order by entry_seq`,
      store.branchId,
      TYPE,
    )
    const original = random.pick(standing)
    if (!original) return
    const save = saveEntry(store, TYPE, { supersedes_entry_id: original.id })
    const corrections = ['Misread', 'Misread too'].map((correction_reason) =>
      save(typed(TYPE, original, { make: 'Baobab', correction_reason })),
    )
    // Two people have seen the same mistake.
    const answers = await Promise.allSettled(corrections)
    // One correction has to stand and the other has to be refused. Two refusals fail here too.
    expect(answers.filter(({ status }) => status === 'fulfilled')).toHaveLength(1)
  }

  const generate = (store: Store) => generateEntries(store, '2000-01-01', '2100-01-01')

  return {
    async keep(store: Store) {
      await Promise.all([generate(store), generate(store)])
      if (random.chance(0.5)) await nameBuyer(store)
      if (random.chance(0.5)) await correct(store)
    },

    /** Returns today's rows, after which nothing can be dated today. */
    async returnDay(store: Store) {
      while (await nameBuyer(store));
      const wanted = { type: 'saps_350a', isNil: false, start: today, end: today }
      await generateCfrReturn(store, randomUUID(), wanted).catch((error: Error) =>
        expect(error.message).toContain('made already'),
      )
    },

    /** How many firearms and cartridges the registers say are in the store, once everybody has said who bought what. */
    async close(store: Store): Promise<{ firearms: number; cartridges: number }> {
      // Entries are generated again after each buyer, and the loop ends at the first pass that
      // finds no movement open.
      do await generate(store)
      while (await nameBuyer(store))
      for (const type of [TYPE, 'stock_ammunition'] as const) {
        expect(await registerCheckQuery(store.branchId, type).queryFn()).toMatchObject({
          broken_at: null,
          lost_month: null,
        })
      }
      // Counts the rows in a return's period that nothing in that period corrects, less the number
      // that the return noted. Five rows against five give 0; a sixth added later gives 1. Without
      // a return the difference is null, which `?? 0` turns into 0.
      const [late] = await rows<{ rows: number }>(
        `select (count(*) - max(entry_count))::int as rows
         from fc_cfr_returns as made join fc_register_entries as entry using (branch_id)
         where branch_id = $1 and register_type = $2 and entry_date between period_start and period_end and not exists (
           select from fc_register_entries as correction
           where supersedes_entry_id = entry.id and correction.entry_date between period_start and period_end)`,
        store.branchId,
        TYPE,
      )
      // Each row is in the return of its day.
      expect(late?.rows ?? 0).toBe(0)
      // A debit counts as 1 and anything else as -1, so three debits and one credit leave 2.
      // Superseded rows are left out, or a corrected one would count twice.
      const [sum] = await rows<{ firearms: number; cartridges: number }>(
        `select
           coalesce(sum(sign) filter (where register_type = $2), 0)::int as firearms,
           coalesce(sum(sign * ammo_quantity), 0)::float as cartridges
         from fc_register_entries as entry
         cross join lateral (select case direction when 'debit' then 1 else -1 end as sign) as way
         where branch_id = $1 and not exists (select from fc_register_entries where supersedes_entry_id = entry.id)`,
        store.branchId,
        TYPE,
      )
      return sum!
    },
  }
}
