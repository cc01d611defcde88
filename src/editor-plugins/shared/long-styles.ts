/**
 * The engine's patterns for styles read what isn't CSS again and again: 20 KB of blanks in a style attribute would freeze
 * the window for minutes. The browser reads such a style first, and keeps only what it understands.
 */
import type { Editor } from 'hugerte'
import { parseInert } from './markup'

/** In characters. Longer styles come from other programs. */
const LONG_STYLE = 500

export function shortenStyles({ dom }: Editor) {
  const { parse } = dom.styles
  dom.styles.parse = (css) => parse(css && (css.length > LONG_STYLE || /\s{3}/.test(css)) ? understoodPart(css) : css)
}

function understoodPart(css: string): string {
  const { style } = parseInert('')
  style.cssText = css
  // The value of a custom property may be any text.
  for (const name of [...style]) if (name.startsWith('--')) style.removeProperty(name)
  return style.cssText
}
