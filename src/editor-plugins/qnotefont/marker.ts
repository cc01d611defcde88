/** The edited form of a decoration's start or end marker: a small picture that can't be edited. */
import { attributesHtml } from '../shared/markup'

export interface Decoration {
  type: string
  color: string
}

const COMMA = 'c0 4-2 7.3-6.5 8.3v-3c2-.8 3-2 3-4h-5v-9.6h8.5z'

/** The style sheet turns the end marker round, and draws the corners of "border" itself. */
const PICTURES: Partial<Record<string, string>> = {
  border: '',
  slash: 'M11.75 0h5.75l-5.25 24h-5.75z',
  angle: 'M21 1h-7l-11 11 11 11h7l-11-11z',
  quote: `M8.64 8.02${COMMA}M19.86 8.02${COMMA}`,
}
const ASTERISK = 'M12 6v12M6.8 9l10.4 6M6.8 15l10.4-6'

export function markerHtml({ type, color }: { type: string; color?: string }, position?: string, uid = ''): string {
  const isKnown = Object.hasOwn(PICTURES, type)
  const attributes = attributesHtml({
    class: isKnown ? 'plugin-qnotefont' : 'plugin-qnotefont notype',
    'data-font-id': uid,
    contenteditable: 'false',
    'data-qnote-tag': 'qnote-font',
    'data-no-selectBorder': 'true',
    'data-font-type': type,
    'data-popover-color': color,
    'data-position': position,
  })
  const path = `<path d="${isKnown ? PICTURES[type] : ASTERISK}"></path>`
  return `<span${attributes}><svg width="24" height="24" viewBox="0 0 24 24">${path}</svg></span>`
}
