import type { ButtonIconName } from './buttonIcons'

type IconRule = readonly [name: RegExp, icon: ButtonIconName]

/** The first that fits names the icon, so a school shop's "Girls' dresses" comes before what it could be to eat. */
export const RETAIL_ICON_RULES: readonly IconRule[] = [
  [
    /uniform|apparel|clothing|clothes|garment|shirt|blazer|tunic|dress\b|trouser|skirt|jersey|tracksuit/i,
    'Shirt',
  ],
  [/sport|sports\s*kit|pe\s*kit|gym|fitness|athletic/i, 'Trophy'],
  [/shoe|boot|footwear|sneaker|takkie|sandal|sock\b|socks\b/i, 'Footprints'],
  [/bag\b|bags\b|back\s*pack|backpack|satchel|luggage|case\b/i, 'Backpack'],
  [/accessor(y|ies)|^acc\b|^accs?\b|badge|belt|tie\b|cap\b|hat\b/i, 'Tag'],
  [/stationer|pencil|pen\b|book\s*cover|exercise\s*book|writing/i, 'Pencil'],
  [/girls?\b|boys?\b|kids?\b|child|junior|grade\s*\d|infant|toddler|baby/i, 'Users'],
  [
    /retail|shop\b|store\b|general\s*store|^main\b|main\s*(store|shop|floor)|counter\b|front\s*shop/i,
    'Store',
  ],
  [/hardware|tool|spares?\b|workshop|service|repair|part(s)?\b/i, 'Wrench'],
  [/pet\b|animal|veterinar/i, 'PawPrint'],
  [/pharma|medic|health|chemist|vitamin/i, 'Pill'],
  [/cleaning|detergent|toiletr|hygiene|cosmetic|beauty/i, 'SprayCan'],
  [/electronic|phone|cellular|airtime|device/i, 'Smartphone'],
  [/^all(\s|$)|all\s*items|everything|misc|other|general|uncategor/i, 'LayoutGrid'],
]

export const FOOD_ICON_RULES: readonly IconRule[] = [
  [/cold\s*drink|juice|soda|soft\s*drink|smoothie/i, 'CupSoda'],
  [/hot\s*drink|coffee|espresso|latte|cappuccino|mocha|americano/i, 'Coffee'],
  [/tea\b|teas\b|chai/i, 'Coffee'],
  [/milkshake|shake\b|frapp/i, 'Milk'],
  [/wine|champagne/i, 'Wine'],
  [/beer|cider|lager|ale\b|alcohol|liquor|spirit/i, 'Beer'],
  [/pastr|croissant|bun\b|scone|danish/i, 'Croissant'],
  [/pie\b|pies/i, 'Pizza'],
  [/muffin|cupcake/i, 'Cake'],
  [/cake|dessert|sweet|treat|candy|chocolate/i, 'Cake'],
  [/cookie|biscuit/i, 'Cookie'],
  [/donut|doughnut/i, 'Donut'],
  [/ice\s*cream|gelato|sorbet/i, 'IceCream'],
  [/sandwich|wrap|panini|toastie|sub\b/i, 'Sandwich'],
  [/burger|patty/i, 'Beef'],
  [/pizza/i, 'Pizza'],
  [/chicken|wing|drumstick|nugget/i, 'Drumstick'],
  [/steak|beef|meat|grill|braai|boerewors/i, 'Beef'],
  [/fish|seafood|sushi|salmon|tuna/i, 'Fish'],
  [/salad|veg|greens/i, 'Salad'],
  [/fruit|apple|berry/i, 'Apple'],
  [/soup|stew|broth|potjie/i, 'Soup'],
  [/snack|chip|crisp|nuts/i, 'Popcorn'],
  [/breakfast|egg|brunch/i, 'Egg'],
  [/bread|bakery|loaf|wheat|vetkoek/i, 'Wheat'],
  [/dairy|milk|yog/i, 'Milk'],
  [/starter|main(s)?\b|meal|platter|menu/i, 'UtensilsCrossed'],
  [/\bsides?\b/i, 'Salad'],
  [/extra|addon|add\s*on|topping|side\b/i, 'Plus'],
  [/packag|takeaway|to\s*go|container|cup\b|cups\b/i, 'ShoppingBag'],
  [/merch/i, 'ShoppingBag'],
  [/gift/i, 'Gift'],
  [/special|featured|popular|star/i, 'Star'],
]
