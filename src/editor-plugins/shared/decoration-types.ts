/** A font decoration is a start marker, one or more bodies that hold its text, and an end marker. */
import { escapeHtml } from './markup'

export enum FontDecorationType {
  BORDER = 'border',
  SLASH = 'slash',
  ANGLE = 'angle',
  QUOTE = 'quote',
  BACKGROUND = 'background',
  UNDERLINE = 'underline',
  CLEAR = 'clear',
  NOTYPE = 'notype',
}

export const START_MARKER = '.plugin-qnotefont[data-position="0"]'
export const END_MARKER = '.plugin-qnotefont[data-position="1"]'

type Template = (decoration: { color: string; type?: string }, html: string) => string

const body = (outer: string, color: string, vcolor: string | undefined, height: number, html: string) =>
  `<qnote-underline scolor="${escapeHtml(color)}"${vcolor ? ` vcolor="${escapeHtml(vcolor)}"` : ''} outer="${outer}" height="${height}"><strong>${html}</strong></qnote-underline>`

/** The markup of a body around some HTML, by the body's `outer`. */
export const underlineTemplates: Partial<Record<string, Template>> = {
  border: ({ color }, html) => body('border', color, color, 2, `<span>${html}</span>`),
  slash: ({ color }, html) => body('slash', color, undefined, 0, `<em><span vcolor="darkblue">${html}</span></em>`),
  angle: ({ color }, html) => body('angle', color, 'gray', 7, `<em><span>${html}</span></em>`),
  quote: ({ color }, html) => body('quote', color, 'gray', 7, `<span vcolor="${escapeHtml(color)}">${html}</span>`),
}

/** The stored marker that belongs at the start ("0") or the end ("1") of a body. */
export function markerFor(body: Element, position: '0' | '1'): HTMLElement {
  const marker = body.ownerDocument.createElement('qnote-font')
  marker.setAttribute('vcolor', body.getAttribute('scolor') ?? '')
  marker.setAttribute('type', body.getAttribute('outer') ?? '')
  marker.setAttribute('position', position)
  return marker
}
