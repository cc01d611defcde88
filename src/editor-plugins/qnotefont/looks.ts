/** Gives the inline content of one line the look of a decoration, in place of the one it had. */
import type { Editor } from 'hugerte'
import { wrapTextRuns } from '../qnotecolor/bodies'
import { clearItemLook } from '../qnotelists/item-looks'
import { FontDecorationType } from '../shared/decoration-types'
import { FILLER, findAll, matches, unwrap } from '../shared/dom'
import { BODY } from './bodies'
import type { Decoration } from './marker'

/**
 * Set inline on the text of the four types listed in looks. The other types leave font sizes
 * alone, except that clearing unwraps the spans that carry them.
 */
const TEXT_SIZE = '16px'
const BOLD = 'strong, b'
const FORMATS = `${BODY}, qnote-mark, ${BOLD}, em, i, u, s, strike, del, sub, sup, font, span[style], span[vcolor]`
/** Symbols, selection handles and content of a newer version look like formats and are none. */
const NO_FORMAT = '[data-qnote-tag], [contenteditable="false"] *, [data-mce-type], [data-qnote-foreign]'

/**
 * A type without an entry here is either clearing or a highlight: restyle takes a missing look as
 * the sign for that. For "quote" in red, the line stays gray and the text turns red; for "border"
 * the line itself is red and the text keeps its colour.
 */
const looks = (color: string): Record<string, { vcolor: string; height: string; textColour?: string }> => ({
  border: { vcolor: color, height: '2' },
  slash: { vcolor: 'black', height: '0', textColour: 'darkblue' },
  angle: { vcolor: 'gray', height: '7' },
  quote: { vcolor: 'gray', height: '7', textColour: color },
})

/** The nodes are neighbours, and keep their place. */
export function restyle(editor: Editor, nodes: ChildNode[], { type, color }: Decoration) {
  const look = looks(color)[type]
  // Also true of an empty list, hence the separate length check before nodes[0] is used. A line
  // with only a break can take a decoration, but clearing or highlighting it does nothing.
  const isEmptyLine = nodes.every((node) => matches(node, 'br'))
  if (!nodes.length || (isEmptyLine && !look)) return
  // A temporary parent limits the searches below to these nodes. It is unwrapped at the end, so
  // the content stays where it was.
  const run = editor.dom.create('span')
  nodes[0]!.before(run)
  run.append(...nodes)
  if (isEmptyLine) run.replaceChildren(FILLER)
  const formats = (selector: string) => findAll(run, selector).filter((each) => !each.matches(NO_FORMAT))

  if (type === FontDecorationType.CLEAR) {
    formats(FORMATS).forEach(unwrap)
    clearItemLook(editor, run)
  } else if (!look) {
    formats(`${BODY}, qnote-mark, ${BOLD}`).forEach(unwrap)
    wrapTextRuns(run, () => editor.dom.create('strong'))
    wrapTextRuns(run, () => editor.dom.create('qnote-mark', { vcolor: color }))
  } else {
    // These two types drop italics from the text as well; "border" and "quote" keep them.
    const isSlanted = type === FontDecorationType.SLASH || type === FontDecorationType.ANGLE
    formats(`${BODY}, ${BOLD}${isSlanted ? ', em, i' : ''}`).forEach(unwrap)
    for (const span of formats('span')) {
      editor.dom.setStyle(span, 'font-size', '')
      // The order matters: an emptied style attribute must go before the attributes are counted,
      // or a span that only set a size would stay behind as an empty shell.
      if (!span.style.length) editor.dom.setAttrib(span, 'style', null)
      if (look.textColour) span.removeAttribute('vcolor')
      if (!span.attributes.length) unwrap(span)
    }
    wrapTextRuns(run, () =>
      editor.dom.create('span', { style: `font-size: ${TEXT_SIZE};`, vcolor: look.textColour ?? null }),
    )
    editor.execCommand('qnoteApplyUnderlineByNode', false, { ...look, key: color, outer: type, node: run })
  }
  unwrap(run)
}
