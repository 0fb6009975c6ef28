/**
 * What a guest can order by himself, as a condition on a branch's listing `l` and its product `p`. Weighed goods need a
 * scale, and of serialised ones somebody has to pick the piece.
 */
export const ORDERED_ALONE = `l.is_kiosk_visible is not false
  and p.tracking_mode is distinct from 'serial'
  and not p.allow_decimal_qty and lower(trim(coalesce(p.sold_unit, ''))) not in ('kg', 'litre')`
