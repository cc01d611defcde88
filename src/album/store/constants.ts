/** Fixed values of the album's screens. */

export const PAGE_SIZE = 100
/** @public */
export const LOW_LEVEL_TIMER = 180_000
/** @public */
export const NORMAL_LEVEL_TIMER = 5000
/** @public */
export const sliderMax = 1000

/** A page's name in analytics reports, by its number. These numbers are not the navigation types. @public */
export const tracePageMap = { 1: 'all', 2: 'cus_album', 3: 'camera', 4: 'video', 5: 'lead_in', 6: 'delete' } as const
