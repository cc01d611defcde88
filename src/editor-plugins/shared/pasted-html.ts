/** Takes off what clipboards and office programs wrap around copied HTML. */
import type { Editor } from 'hugerte'
import { fire } from './events'

declare module './events' {
  interface NoteEvents {
    /** A listener that converts office HTML puts it into `content` and sets `rescontent`. */
    ProcessWordHtml: { content: string; rescontent?: boolean }
  }
}

/** No pattern here reads on past the next tag. Otherwise thousands of tags without an end would freeze the window. */
const OFFICE_SIGNS = [
  /<font[^<>]+face=["']?Times New Roman|class=["']?Mso|style="[^"]*\bmso-|style='[^']*\bmso-|w:WordDocument/i,
  /class="OutlineElement|id=["']?docs-internal-guid-/,
]

/** The browser nests no deeper either, but would freeze the window over thousands of tags without an end. */
const DEEPEST = 512
/** These have no end tag, or may lack it. */
const OPEN_ENDED =
  /^(area|base|br|col|embed|hr|img|input|link|meta|param|source|track|wbr|p|li|dt|dd|option|t[rdh]|thead|tbody|tfoot)$/i

/** Drops tags that lie too deep, and keeps the text in them. */
function limitNesting(html: string): string {
  let depth = 0
  return html.replace(/<(\/?)([a-z][^\s/<>]*)(?![^\s/<>])[^<>]*>/gi, (tag, slash, name) => {
    if (tag.endsWith('/>') || OPEN_ENDED.test(name)) return tag
    const tagDepth = slash ? depth-- : ++depth
    depth = Math.max(depth, 0)
    return tagDepth > DEEPEST ? '' : tag
  })
}

export function cleanPastedHtml(editor: Editor, html: string): string {
  const content = bodyOf(limitNesting(html).replace(/<body\s[^<>]*><\/body>/gi, ''))
    .replace(/<!--StartFragment ?-->|<!--EndFragment-->/g, '')
    .replace(/( ?)<span class="Apple-converted-space">(?:\u00A0|&nbsp;)<\/span>( ?)/g, (_, before, after) =>
      before || after ? '\u00A0' : ' ',
    )
    .replaceAll('<br class="Apple-interchange-newline">', '')
    .replace(/<br>$/i, '')
  if (!OFFICE_SIGNS.some((sign) => sign.test(content))) return content
  const answer = fire(editor, 'ProcessWordHtml', { content })
  return answer.rescontent ? answer.content : content
}

function bodyOf(html: string): string {
  const start = /<body[^<>]*>\s*/i.exec(html)
  const rest = start ? html.slice(start.index + start[0].length) : html
  const end = rest.search(/<\/body[^<>]*>/i)
  return end < 0 ? rest : rest.slice(0, end).trimEnd()
}
