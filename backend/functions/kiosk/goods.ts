/**
 * What a guest can order by himself, as a condition on a branch's listing `l` and its product `p`. Weighed goods need a
 * scale, and of serialised ones somebody has to pick the piece. What tills hide with its department is none of the menu,
 * such as what the kitchen cooks with.
 */
export const ORDERED_ALONE = `l.is_kiosk_visible is not false
  and p.tracking_mode is distinct from 'serial'
  and not p.allow_decimal_qty and lower(trim(coalesce(p.sold_unit, ''))) not in ('kg', 'litre')
  and not exists (
    select from department_groups d where d.id = p.department_group_id and not (d.is_active and d.show_on_pos)
  )`
