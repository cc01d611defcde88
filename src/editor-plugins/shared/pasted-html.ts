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

export function cleanPastedHtml(editor: Editor, html: string): string {
  const content = bodyOf(html.replace(/<body\s[^<>]*><\/body>/gi, ''))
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
