/*
 * Reads a branch's floor plans, sections, fixtures and tables for one reply, with one query after
 * another. Each table carries its waiter's name and its open orders, which the database nests as
 * JSON, an empty list where there are none. The terminal's own section ids come along as a plain
 * list; no table or section is left out here because of them.
 */
import { z } from 'zod'
import type { Row } from '../../../../src/core/writes'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'

export interface FloorTable extends Row<'pos_tables'> {
  /**
   * Null when no waiter is assigned or the assigned id has no profile: the left join keeps the
   * table.
   */
  waiter_name: string | null
  /** Its unpaid orders, the oldest first. */
  orders: Pick<Row<'sales'>, 'id' | 'order_number' | 'total_amount' | 'created_at'>[]
}

/** Everything that the plan of the tables shows. */
export default terminalAction({
  fields: z.object({}),
  async run({ sql, place }) {
    // Binds the branch as $1 and nothing else, so the query by terminal below can't go through it.
    const ofBranch = <Found>(query: string) => jsonRows<Found>(sql, query, [place.branchId])
    return {
      floors: await ofBranch<Row<'floor_plans'>>(
        'select * from floor_plans where branch_id = $1 order by floor_level, name',
      ),
      sections: await ofBranch<Row<'floor_sections'>>(
        'select * from floor_sections where branch_id = $1 order by name',
      ),
      fixtures: await ofBranch<Row<'floor_fixtures'>>('select * from floor_fixtures where branch_id = $1'),
      tables: await ofBranch<FloorTable>(
        `select place.*, full_name as waiter_name, (
           select coalesce(json_agg(json_build_object(
             'id', open.id, 'order_number', order_number, 'total_amount', total_amount, 'created_at', open.created_at)), '[]')
           from internal.orders_at(place) as open) as orders
         from pos_tables as place left join profiles on profiles.id = assigned_waiter_id
         where place.branch_id = $1 order by table_number`,
      ),
      /** The sections that this terminal may see; none for all of them. */
      sectionIds: (
        await jsonRows<{ section_id: string }>(
          sql,
          'select section_id from terminal_sections where terminal_id = $1',
          [place.terminalId],
        )
      ).map(({ section_id }) => section_id),
    }
  },
})
