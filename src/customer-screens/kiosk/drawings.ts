/*
 * Picks a drawing for a product by trying its texts against an ordered list of patterns. The order
 * decides where several fit: ginger beer is caught as a glass before the beer pattern sees it, and
 * a toasted sandwich before plain toast is taken for bread. Word boundaries matter as much, since
 * `tea` without them would be found in "steak". A new pattern therefore has to be held against
 * those above and below it.
 */
import bag from './drawings/bag.svg'
import beer from './drawings/beer.svg'
import bowl from './drawings/bowl.svg'
import bread from './drawings/bread.svg'
import burger from './drawings/burger.svg'
import cake from './drawings/cake.svg'
import chicken from './drawings/chicken.svg'
import chips from './drawings/chips.svg'
import cookie from './drawings/cookie.svg'
import cup from './drawings/cup.svg'
import egg from './drawings/egg.svg'
import fish from './drawings/fish.svg'
import fruit from './drawings/fruit.svg'
import glass from './drawings/glass.svg'
import ice from './drawings/ice.svg'
import icedCoffee from './drawings/icedCoffee.svg'
import pastry from './drawings/pastry.svg'
import pizza from './drawings/pizza.svg'
import plate from './drawings/plate.svg'
import salad from './drawings/salad.svg'
import sandwich from './drawings/sandwich.svg'
import shake from './drawings/shake.svg'
import soup from './drawings/soup.svg'
import steak from './drawings/steak.svg'
import tea from './drawings/tea.svg'
import wine from './drawings/wine.svg'

/** The first that fits: a chicken burger is a burger, and a chocolate milkshake no cake. */
const DRAWINGS: readonly (readonly [name: RegExp, drawing: string])[] = [
  [/burger/i, burger],
  [/pizza/i, pizza],
  [/salad|slaw/i, salad],
  [/chips|fries|wedges/i, chips],
  [/shake|smoothie|lassi|frapp/i, shake],
  [/iced coffee/i, icedCoffee],
  [/iced tea|ginger (beer|ale)/i, glass],
  [/\btea\b|rooibos|\bchai\b/i, tea],
  [/\biced?\b(?! cream)|juice|soda|cola|lemonade|(cold|soft) drink|water|tonic|cordial/i, glass],
  [/coffee|espresso|americano|latte|cappuccino|mocha|flat white|hot (choc|drink)/i, cup],
  [/beer|lager|\bale\b|cider|draught/i, beer],
  [/wine|blanc|pinotage|champagne|brandy|whisk|\bgin\b|spirit/i, wine],
  [/muesli|yogh?urt|oats|porridge|\bpap\b/i, bowl],
  [/soup|potjie|curry|stew/i, soup],
  [/sandwich|toast(ed|ie)|wrap\b|panini|\brolls?\b|gatsby|bunny/i, sandwich],
  [/\brye\b/i, bread],
  [/breakfast|\beggs?\b|omelette/i, egg],
  [/ice cream|gelato|sorbet/i, ice],
  [/cake|dessert|pudding|tart\b|melktert|brownie|muffin/i, cake],
  [/croissant|pastr|scone|danish|vetkoek|koeksister|\bpies?\b/i, pastry],
  [/cookie|biscuit|rusk/i, cookie],
  [/chicken|wings/i, chicken],
  [/fish|snoek|hake|klip\b|prawn|calamari|sushi|seafood/i, fish],
  [/steak|sirloin|rump|fillet|ribs|chops|beef|boerewors|grill/i, steak],
  [/bread|toast|loaf|baker/i, bread],
  [/fruit|apple|banana|fresh/i, fruit],
  [/meal|mains?\b|starter|classic|pasta|sides?\b|kitchen|menu/i, plate],
]

/** What a product looks like by its name, or by what it stands under. The first text that says it decides. */
export function drawingFor(...texts: (string | null | undefined)[]): string {
  // The texts go round outside and the patterns inside, so an earlier text wins over an earlier
  // pattern: "Chicken wings" under "Burgers" gives the chicken, though the burger stands first in
  // the list.
  for (const text of texts) {
    // Missing and empty texts match nothing. The patterns carry no `g` flag, with which `test`
    // would remember its place from one call to the next.
    const found = DRAWINGS.find(([name]) => text && name.test(text))
    if (found) return found[1]
  }
  // No text fitted, or none was given; the caller gets a picture all the same.
  return bag
}
