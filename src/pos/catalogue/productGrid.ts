/** Products drawn at first, and again each time the end of the grid comes near. */
export const PRODUCT_GRID_PAGE_SIZE = 60

/** In pixels, of the thumbnails that tiles ask for. */
export const PRODUCT_IMAGE_SIZE = 300

/** Tiles that move every day can't be found blindly. */
export const TILE_ORDER_TTL_MS = 7 * 24 * 60 * 60 * 1000

/** Whoever types on wants no results yet. A scanner's thirteen keys then never draw the till. */
export const SEARCH_PAUSE_MS = 180
