/** The edited form of a decoration's start or end marker: a small picture that can't be edited. */
import { attributesHtml } from '../shared/markup'

export interface Decoration {
  type: string
  color: string
}

/** Those of start markers, as absolute points. The style sheet draws the corners of "border" itself. */
const PICTURES: Partial<Record<string, string>> = {
  border: '',
  slash: 'M11.75 0L17.5 0L12.25 24L6.5 24z',
  angle: 'M19 4L13.5 4L5 12L13.5 20L19 20L10.5 12z',
  quote:
    'M6 8Q6 3 10.5 2L10.5 4Q8.5 5 8.5 7L12 7L12 13.5L6 13.5zM14 8Q14 3 18.5 2L18.5 4Q16.5 5 16.5 7L20 7L20 13.5L14 13.5z',
}
const ASTERISK = 'M12 6v12M6.8 9l10.4 6M6.8 15l10.4-6'

/** Turned here, not by a style: hundreds of transformed drawings slow down every key. */
const turnedRound = (path: string) => path.replace(/[\d.]+/g, (coordinate) => String(24 - Number(coordinate)))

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
  const picture = !isKnown ? ASTERISK : position === '1' ? turnedRound(PICTURES[type]!) : PICTURES[type]
  const path = `<path d="${picture}"></path>`
  return `<span${attributes}><svg width="24" height="24" viewBox="0 0 24 24">${path}</svg></span>`
}
