/** The icons for the styles of decorations, symbols, dividers and layouts, drawn like the engine's own. */
import { ICON_MAP, type Tags } from '@/notes/editor-toolbar-config'

/** Path data in a square of 24 by 24: the lines, and the area that is filled faintly. */
export interface StyleIcon {
  /**
   * One string may hold several separate strokes, each begun by a move command.
   */
  lines: string
  area?: string
}

/**
 * The box runs from 4,5 to 20,19. Its closing `z` returns the pen to 4,5, and a relative move
 * after it counts from there: `m8 0v14` in layout-image draws the middle line at x 12.
 */
const BOX = 'M4 5h16v14H4z'
/**
 * This and the next two pieces begin with an absolute `M`, so they can follow any other path
 * without being shifted by it.
 */
const LETTER = 'M8.5 16.5 12 7.5l3.5 9M9.7 13.5h4.6'
/**
 * The letter takes up x 3 to 11 here, which leaves the right half free for a sign.
 */
const LETTER_AT_START = 'M3 17 7 7l4 10M4.4 13.5h5.2'
const DIGIT = 'M10.5 9l2-1.5v9'

/**
 * The keys are the values that ICON_MAP holds, not the styles themselves, so several styles can
 * share a drawing. A name that ICON_MAP gives but this table lacks yields undefined, which the
 * types don't reveal.
 */
const ICONS: Record<string, StyleIcon> = {
  font: { lines: 'M6.5 18 12 5.5 17.5 18M8.3 14h7.4' },
  'font-border': { lines: BOX + LETTER },
  'font-slash': { lines: `M3 19 6 5M18 19l3-14${LETTER}` },
  'font-quote': { lines: `M3.5 5v3M6 5v3M18 5v3M20.5 5v3${LETTER}` },
  'font-background': { lines: LETTER, area: BOX },
  'font-angle': { lines: `m5.5 7-3 5 3 5M18.5 7l3 5-3 5${LETTER}` },
  symbol: { lines: `M12 3.5a8.5 8.5 0 1 0 0 17 8.5 8.5 0 0 0 0-17${DIGIT}` },
  'symbol-angle': { lines: `${LETTER_AT_START}M16 8l4 4-4 4` },
  'symbol-slash': { lines: `${LETTER_AT_START}M15 18l4-12` },
  'symbol-period': { lines: `${DIGIT}M16.5 16.5h.5` },
  'symbol-frame': { lines: BOX + DIGIT },
  'symbol-arrow': { lines: 'M4 12h16m-6-6 6 6-6 6' },
  'symbol-comma': { lines: 'M13.5 9.5a1.5 1.5 0 1 0-1.5 1.5 1.5 1.5 0 0 0 1.5-1.5c0 3-1 5-3 6.5' },
  'symbol-dot': { lines: 'M12 10a2 2 0 1 0 0 4 2 2 0 0 0 0-4m0 1.5v1' },
  divider: { lines: 'M3 12h3m4.5 0h3m4.5 0h3' },
  'divider-line': { lines: 'M3 12h18' },
  'divider-xoxo': { lines: 'm2.5 9.5 4 5m0-5-4 5m15-5 4 5m0-5-4 5M12 9.5a2.5 2.5 0 1 0 0 5 2.5 2.5 0 0 0 0-5' },
  'divider-smile': { lines: 'M3 12c2-5 4-5 6 0s4 5 6 0 4-5 6 0' },
  layout: { lines: `${BOX}m0 4.7h16M4 14.3h16` },
  'layout-quote': { lines: 'M4 10V5h5m11 9v5h-5' },
  'layout-border': { lines: BOX },
  'layout-waterfall': { lines: 'M4 5h7v8H4zm0 11h7v3H4zM14 5h6v3h-6zm0 6h6v8h-6z' },
  'layout-image': { lines: `${BOX}m8 0v14`, area: 'M4 5h8v14H4z' },
  'layout-symbol': { lines: 'm12 3.5 8.5 8.5-8.5 8.5L3.5 12zM12 9l3 3-3 3-3-3z' },
}

/** An unknown style gives the tool's plain icon. */
export const styleIcon = (tag: Tags, style: string) => ICONS[ICON_MAP[tag][style] ?? ICON_MAP[tag].default!]
